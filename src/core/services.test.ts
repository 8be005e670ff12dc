import { expect, test } from 'vitest'
import { alias, all, derived, each, fill, later, newContainer, one, ready, token } from './services'

interface Door {
  name: string
}
const Door = token<Door>('IDoor')
class Bell {
  constructor(readonly volume: number) {}
}
class Front {
  readonly name = 'front'
  constructor(
    readonly bell: Bell,
    readonly house: () => House,
  ) {}
}
class Back {
  readonly name = 'back'
}
class House {
  constructor(
    readonly front: Front,
    readonly doors: readonly Door[],
    readonly paint = 'white',
  ) {}
}

const list = [
  ready(new Bell(3), Bell),
  one(Front, [Bell, later(House)]),
  alias(Door, Front),
  each(Back, [], Door),
  each(House, [Front, all(Door)]),
]

test('Services are created once or each time, with the arguments that their constructors need', () => {
  const container = fill(newContainer(), list)
  const house = container.get(House)
  expect(house.doors).toEqual([house.front, new Back()])
  expect(house.paint).toBe('white')
  expect(container.get(House)).not.toBe(house)
  expect(container.get(House).front).toBe(house.front)
  expect(house.front.house()).toBeInstanceOf(House)

  const room = fill(newContainer(container), [one(Back, []), one(Bell, [derived(Back, (back) => back.name.length)])])
  expect({ volume: room.get(Bell).volume, room: room.get(Front) }).toEqual({ volume: 4, room: house.front })
})

test('The error for a missing service or for services that need each other names them', () => {
  class A {
    constructor(readonly b: B) {}
  }
  class B {
    constructor(readonly a: A) {}
  }
  const container = fill(newContainer(), [one(A, [B]), one(B, [A])])
  expect(() => container.get(A)).toThrow('A -> B -> A')
  expect(() => container.get(Door)).toThrow('IDoor')
})

test("A need that doesn't match the constructor's parameter causes a type error", () => {
  // @ts-expect-error a bell is no number
  one(Bell, [Bell])
  // @ts-expect-error the bell is missing
  one(Front, [])
  // @ts-expect-error a bell is no door
  one(Bell, [derived(Bell, () => 1)], Door)
})
