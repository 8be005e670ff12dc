import { expect, test } from 'vitest'
import { trainerTimeLeadsForAnt, trainerTimeLeadsForName } from './trainer-leads'

test.each<[string | null, number, number]>([
  ['Tacx NEO Bike', 2, 2],
  ['Tacx Neo 2T', 3, 3],
  ['Tacx Flow', 4, 4],
  ['Flowtrainer', 2, 2],
  ['Tacx Flux 2 Smart', 2, 3],
  ['Tacx Flux S 2', 2, 2],
  ['Elite Suito-T', 3, 2],
  ['DiretoX', 3, 3],
  ['DR', 3, 3],
  ['dr', 2, 2],
  ['Stages Bike', 3, 3],
  ['KICKR CORE', 2, 2],
  [null, 2, 2],
])('the trainer %s receives higher targets %i s and lower ones %i s early', (name, up, down) =>
  expect(trainerTimeLeadsForName(name)).toEqual({ up, down }),
)

test.each<[number, number | undefined, number, number]>([
  [86, 23, 5, 4],
  [86, 1, 4, 4],
  [9, undefined, 4, 4],
  [89, 2875, 4, 4],
  [89, 2900, 3, 3],
  [32, 1, 3, 3],
])('the ANT+ trainer %i %s receives higher targets %i s and lower ones %i s early', (maker, model, up, down) =>
  expect(trainerTimeLeadsForAnt(maker, model)).toEqual({ up, down }),
)
