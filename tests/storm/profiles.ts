import type { HttpTransport } from '../../src/api/http/transport'
import { memberFromDocument } from '../../src/members/member-document'
import { numbersAtService } from './edits'
import { type Edit, madeFrom, rowKey } from './history'

interface Sent {
  row: string
  number: number
  /** Number of the change that this computer had found in the profile when it last read it from the web service. */
  read?: number
}

/**
 * Watches how computers read and send the members' profiles. A profile is sent whole, and the web service can't tell which version it was
 * made from. So it's no fault to overwrite a change that arrives between reading and sending, but it is one to overwrite a change that the
 * computer had read.
 */
export class Profiles {
  readonly #sent: Sent[] = []

  /** Records the requests that the sync worker of one computer sends. */
  through({ send, cancel }: HttpTransport): HttpTransport {
    const read = new Map<string, number>()
    return {
      cancel,
      send: async (id, request) => {
        const isProfile = new URL(request.url).pathname.endsWith('/v4/members')
        if (isProfile && request.method === 'PUT')
          for (const [row, number] of numbersIn(String(request.body))) this.#sent.push({ row, number, read: read.get(row) })
        const answer = await send(id, request)
        if (isProfile && request.method === 'GET' && answer.status === 200)
          for (const [row, number] of numbersIn(answer.body)) read.set(row, number)
        return answer
      },
    }
  }

  faults(edits: readonly Edit[]): string[] {
    const isMadeFrom = madeFrom(edits)
    return this.#sent
      .filter(({ number, read }) => read !== undefined && read !== number && isMadeFrom(read, number))
      .map(({ row, number, read }) => `${row}: state ${number} was sent by a computer that had read ${read}`)
  }
}

function numbersIn(document: string): [row: string, number: number][] {
  const member = memberFromDocument(JSON.parse(document))
  return numbersAtService('member', member).map(([name, number]) => [rowKey(name, member.id, member.id), number])
}
