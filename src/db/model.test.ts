import { autorun } from 'mobx'
import { expect, test } from 'vitest'
import { modelOf } from './model'
import { number, type Row, table, text } from './shapes'

const rider = table('Rider', { id: number.key, name: text, ftp: number, weightKg: number })
let divisions = 0

class Rider extends modelOf(rider) {
  constructor(
    row: Row<typeof rider>,
    readonly club: string,
  ) {
    super(row)
  }

  get ftpPerKg() {
    divisions++
    return this.ftp / this.weightKg
  }

  get label() {
    return `${this.name}, ${this.ftpPerKg} W/kg`
  }
}

class Guest extends Rider {
  override get label() {
    return `${super.label} (${this.club})`
  }
}

test('Observers of a computed getter run once per change, and nothing is computed twice', () => {
  const guest = new Guest({ id: 1, name: 'Ana', ftp: 200, weightKg: 50 }, 'Hill')
  const seen: string[] = []
  const stop = autorun(() => seen.push(`${guest.label} ${guest.ftpPerKg}`))
  expect(divisions).toBe(1)
  guest.assign({ ftp: 300, weightKg: 60 })
  guest.name = 'Eva'
  stop()
  guest.ftp = 330
  expect(seen).toEqual(['Ana, 4 W/kg (Hill) 4', 'Ana, 5 W/kg (Hill) 5', 'Eva, 5 W/kg (Hill) 5'])
  expect(guest.label).toBe('Eva, 5.5 W/kg (Hill)')
  expect(guest.row).toEqual({ id: 1, name: 'Eva', ftp: 330, weightKg: 60 })
})
