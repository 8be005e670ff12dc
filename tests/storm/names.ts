import { MemberService } from '../../src/members/member-service'
import type { Action } from './edits'
import { rowKey } from './history'

/** Fields of the member's profile in which changes write their number. A change of one must leave the other unchanged. */
const fields = ['firstName', 'lastName'] as const

/**
 * Reads the number of a change from a name. The member's original name counts as 0: like every older name, it must not come back after a
 * change.
 */
const numberIn = (name: string) => (/^\d+$/.test(name) ? Number(name) : 0)

export const changeName: Action = async ({ window, memberId, random }, number) => {
  const members = window.get(MemberService)
  if (!members.current) return 'has no profile yet'
  const field = random.of(fields)
  const base = numberIn(members.current[field])
  await members.update({ [field]: String(number) })
  return { number, base, row: rowKey(field, memberId, memberId), isDeletion: false, goesByTime: true }
}

export const numbersInNames = (member: any) => Object.fromEntries(fields.map((field) => [field, numberIn(member[field])]))
