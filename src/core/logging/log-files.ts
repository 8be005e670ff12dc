import type { Message, MessageType } from '../bus/message-type'

/** The folder of all logs. Inside it, each kind of device has a folder for its own logs. */
export const logFolder = 'log'

/** A log file that is complete. */
export type CompletedLog = Message<typeof MessageType.CompleteLogs>['logs'][number]

/** Milliseconds from the beginning of the year 1 to 1970. */
export const millisecondsBefore1970 = 62_135_596_800_000
const idsPerMillisecond = 90_000
const taken = new Set<string>()

/** Returns a new id for a log file or archive: the milliseconds since the year 1, then five digits that make it unique. */
export function newTickId(now = Date.now(), random = Math.random): string {
  const start = Math.floor(random() * idsPerMillisecond)
  for (let time = now + millisecondsBefore1970; ; time++) {
    for (let i = 0; i < idsPerMillisecond; i++) {
      const id = `${time}${10_000 + ((start + i) % idsPerMillisecond)}`
      if (taken.has(id)) continue
      taken.add(id)
      return id
    }
  }
}

/** Returns the name of a log file: its id, followed by the id of the member who was signed in while it was written. */
export const logFileName = ({ id, memberId }: { id: string; memberId?: number }) =>
  `${id}${memberId === undefined ? '' : `_${memberId}`}.log`

/**
 * Reads the member and the kind of log from its path: "log/63...17_42.log" is a log of member 42, "log/ble/bluegiga_63...17_42.log" a log
 * of a Bluetooth device.
 */
export function parseLogFilePath(path: string): CompletedLog {
  const [folder = logFolder, file = ''] = path.split(/[\\/]/).slice(-2)
  const [first = '', second, third] = file.replace(/\..*/, '').split('_')
  if (folder === logFolder) return { name: first, partition: second || undefined, path, type: undefined }
  return { name: second ?? '', partition: third || undefined, path, type: first === 'bluegiga' ? 'ble/bluegiga' : folder }
}
