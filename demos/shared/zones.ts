import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { DateTime } from 'luxon'
import { demoMember } from '../../standins/web-service/seeds/members'
import { startWebService } from '../../standins/web-service/server'

/**
 * The time at which programs run in each time zone: a Wednesday evening, late enough that other zones have another day. In Los Angeles,
 * summer time begins in that week; in Berlin it begins three weeks later, and in Auckland it ends after four.
 */
const evening = '2026-03-04T23:30:00'
const zones = ['Europe/Berlin', 'America/Los_Angeles', 'Pacific/Auckland']

/**
 * Runs a program once for a member of each time zone; `role` tells it which of its parts to run. Prints the output for the first zone, and
 * whether the other zones have the same output.
 */
export async function compareZones(program: string, role: string) {
  const [printed = '', ...others] = await Promise.all(zones.map((zone, at) => outputIn(zone, program, role, at === 0)))
  const differing = others.filter((other) => other !== printed)
  for (const other of differing) console.log(`\nIn another zone:\n${other}`)
  console.log(differing.length ? '\nThe zones differ' : `\nThe same in ${zones.join(', ')}`)
  process.exit(differing.length ? 1 : 0)
}

/**
 * Runs a program for a member of this time zone. It has a web service of its own, whose clock is set to the same local evening in each
 * zone.
 */
async function outputIn(zone: string, program: string, role: string, isShown: boolean): Promise<string> {
  const ahead = DateTime.fromISO(evening, { zone }).toMillis() - Date.now()
  const service = await startWebService({ rides: { count: 3 }, now: () => Date.now() + ahead })
  service.member(demoMember.username, { tzdbIdentifier: zone })
  const running = promisify(execFile)(process.execPath, [program, role, service.url])
  if (isShown) running.child.stdout!.pipe(process.stdout)
  running.child.stderr!.pipe(process.stderr)
  const { stdout } = await running
  await service.close()
  return stdout
}
