import { expect, test } from 'vitest'
import { MessageBus } from '../../core/bus/message-bus'
import { TaggedLogger } from '../../core/logging/tagged-logger'
import type { RegistryPart } from '../../platform/node/computer'
import { ApplicationFolderReader, RegistryReader, type RidesmithReader, RidesmithService, RidesmithStore } from './designer'

const software = (...keys: string[]) => ['', ...keys.map((key) => `HKEY_LOCAL_MACHINE\\Software\\${key}`), ''].join('\r\n')
const on64Bit = software('Classes', 'Microsoft', 'WOW6432Node')
const on32Bit = software('Classes', 'Microsoft')

/** Returns the output of `reg query … /s` for these installed programs. */
const installed = (...programs: Record<string, string>[]) =>
  programs
    .map((values, at) => {
      const lines = Object.entries(values).map(([name, text]) => `    ${name}    REG_SZ    ${text}`)
      const key = `HKEY_LOCAL_MACHINE\\Software\\WOW6432Node\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\{${at}}`
      return ['', key, '    EstimatedSize    REG_DWORD    0x1a2b', ...lines].join('\r\n')
    })
    .join('\r\n')

const editor = { DisplayName: 'Text Editor', InstallLocation: 'C:\\Editor\\' }
const designer = { DisplayName: 'RIDESMITH 3.1', Publisher: '', InstallLocation: 'C:\\Program Files (x86)\\Ridesmith\\' }
const started = 'C:\\Program Files (x86)\\Ridesmith\\Ridesmith.exe'

function registry(printed: Partial<Record<RegistryPart, string>>) {
  const programs: string[] = []
  const reader = new RegistryReader({
    async registryText(part) {
      const text = printed[part]
      if (text === undefined) throw new Error(`Nothing was recorded of ${part}`)
      return text
    },
    startProgram: async (path) => void programs.push(path),
  })
  return { reader, programs }
}

function applications(names?: string[]) {
  const programs: string[] = []
  const files = { names: async (folder: string) => (folder === '/Applications/' && names) || Promise.reject(new Error('EACCES')) }
  return { reader: new ApplicationFolderReader(files, { startProgram: async (path) => void programs.push(path) }), programs }
}

/**
 * Looks for the workout designer and then starts it, as a click on its button does. Returns whether it was found, and which programs were
 * started.
 */
async function use({ reader, programs }: { reader: RidesmithReader; programs: string[] }) {
  const bus = new MessageBus()
  const service = new RidesmithService(reader, bus, new TaggedLogger('', { log: () => {} }))
  const store = new RidesmithStore(bus)
  const search = service.init()
  store.init()
  store.startRidesmith()
  await search
  await new Promise((resolve) => setTimeout(resolve))
  expect(programs).toEqual([])
  store.startRidesmith()
  await new Promise((resolve) => setTimeout(resolve))
  return { exists: store.exists, programs }
}

const withLocation = (InstallLocation: string) =>
  registry({ software: on64Bit, installed32BitPrograms: installed({ ...designer, InstallLocation }) })

test.each([
  ['on 64-bit Windows', registry({ software: on64Bit, installed32BitPrograms: installed(editor, designer) }), started],
  ['on 32-bit Windows', registry({ software: on32Bit, installedPrograms: installed(editor, designer) }), started],
  [
    'behind an entry that names no folder',
    registry({ software: on64Bit, installed32BitPrograms: installed({ DisplayName: 'Ridesmith Updates' }, designer) }),
    started,
  ],
  ['on macOS', applications(['Safari.app', 'Ridesmith.app']), '/Applications/Ridesmith.app'],
])('the workout designer is found %s, and can be started', async (_, system, program) => {
  expect(await use(system)).toEqual({ exists: true, programs: [program] })
})

test.each([
  ['it is not installed', registry({ software: on64Bit, installed32BitPrograms: installed(editor) })],
  ['the list of programs is unreadable', registry({ software: on64Bit })],
  ['there is no registry', registry({})],
  ['its entry has an empty folder', withLocation('')],
  ['macOS has other applications only', applications(['Safari.app'])],
  ['the applications are unreadable', applications()],
])('nothing is offered or started when %s', async (_, system) => {
  expect(await use(system)).toEqual({ exists: false, programs: [] })
})

test.each([
  'Tools\\',
  '\\\\elsewhere\\share\\',
  'C:\\Tools\\other.exe" "',
  'C:\\Tools\\other.exe:',
  'C:\\Tools\\other.exe & ',
  'C:\\Tools/../',
])("an entry with the folder %j doesn't start another program", async (location) => {
  expect((await use(withLocation(location))).programs).toEqual([])
})
