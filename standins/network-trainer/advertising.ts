import type { Answer } from 'dns-packet'
import multicastDns from 'multicast-dns'

const service = '_wahoo-fitness-tnp._tcp.local'

/**
 * Announces the simulated trainer to programs on this computer, and to no others, by mDNS: the protocol by which devices in a network find
 * each other.
 */
export function advertise(name: string, port: number, searchPort = 5353) {
  const instance = `${name}.${service}`
  const host = `${name.replaceAll(' ', '-')}.local`
  const ttl = 120
  const records: Answer[] = [
    { name: service, type: 'PTR', ttl, data: instance },
    { name: instance, type: 'SRV', ttl, data: { port, target: host } },
    { name: instance, type: 'TXT', ttl, data: [`serial-number=${name.split(' ').at(-1)}`] },
    { name: host, type: 'A', ttl, data: '127.0.0.1' },
  ]
  const network = multicastDns({ interface: '127.0.0.1', bind: '0.0.0.0', port: searchPort })
  network.on('query', ({ questions }) => {
    const asked = records.filter((record) =>
      questions.some(({ name, type }) => name === record.name && [record.type, 'ANY'].includes(type)),
    )
    // A program that asks for trainers also wants to connect, so it gets the trainer's name, port and address at once.
    if (asked.length > 0) network.respond({ answers: asked.includes(records[0]!) ? records : asked })
  })
  return { close: () => new Promise<void>((resolve) => network.destroy(resolve)) }
}
