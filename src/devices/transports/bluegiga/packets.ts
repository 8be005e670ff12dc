import { readLittleEndian, toLittleEndianBytes } from '../../protocols/bytes'
import { FrameReader } from '../../protocols/frame-reader'
import { bgapiClasses } from './commands'

// Encodes and decodes the messages of the Bluetooth dongle: a header of four bytes (type and length, class, number of the message), then
// the fields.

type Classes = typeof bgapiClasses
/**
 * All commands or all events of the dongle, by names like "GAP.Discover". The class is part of the name, as some names
 * exist in two classes.
 */
type Named<Kind extends 'commands' | 'events'> = {
  [Class in keyof Classes]: { [Name in keyof Classes[Class][Kind] as `${Class}.${Name & string}`]: Classes[Class][Kind][Name] }
}[keyof Classes]
type Join<Union> = (Union extends unknown ? (one: Union) => void : never) extends (all: infer All) => void ? All : never
type Commands = Join<Named<'commands'>>
type Events = Join<Named<'events'>>

type Words<Text> = Text extends `${infer First} ${infer Rest}` ? First | Words<Rest> : Exclude<Text, ''>
type NameOf<Field> = Field extends `${infer Name}:${string}` ? Name : Field extends `${infer Name}[${string}` ? Name : Field
type Values<Text> = { readonly [Field in Words<Text> as NameOf<Field> & string]: Field extends `${string}]` ? Uint8Array : number }
type Sent<Text> = Text extends `->${string}` ? '' : Text extends `${infer Parameters} -> ${string}` ? Parameters : Text
type Answered<Text> = Text extends `${string}-> ${infer Fields}` ? Fields : ''

export type BgapiCommand = keyof Commands
export type BgapiParameters<Name extends BgapiCommand> = Values<Sent<Commands[Name]>>
export type BgapiMessage =
  | {
      [Name in BgapiCommand]: { readonly name: Name; readonly isEvent: false; readonly fields: Values<Answered<Commands[Name]>> }
    }[BgapiCommand]
  | { [Name in keyof Events]: { readonly name: Name; readonly isEvent: true; readonly fields: Values<Events[Name]> } }[keyof Events]

interface Field {
  readonly name: string
  /** Length of a message's field in bytes. Undefined for an array whose length is in the byte before it. */
  readonly length?: number
  readonly isArray: boolean
  readonly isSigned: boolean
}

const event = 0x80

const commands = new Map<string, { header: readonly number[]; fields: readonly Field[] }>()
const messages = new Map<string, { name: string; isEvent: boolean; fields: readonly Field[] }>()
for (const [classId, [className, { commands: ofClass, events }]] of Object.entries(bgapiClasses).entries()) {
  for (const [id, [command, text]] of Object.entries(ofClass).entries()) {
    const name = `${className}.${command}`
    const [parameters = '', answer = ''] = text.split('->')
    commands.set(name, { header: [classId, id], fields: fieldsOf(parameters) })
    messages.set(`${[0, classId, id]}`, { name, isEvent: false, fields: fieldsOf(answer) })
  }
  for (const [id, [name, text]] of Object.entries<string>(events).entries())
    messages.set(`${[event, classId, id]}`, { name: `${className}.${name}`, isEvent: true, fields: fieldsOf(text) })
}

function fieldsOf(text: string): Field[] {
  return [...text.matchAll(/(\w+)(?::(\w))?(\[(\d*)\])?/g)].map(([, name = '', size, array, count]) => ({
    name,
    length: array ? Number(count) || undefined : Number(size) || 1,
    isArray: array !== undefined,
    isSigned: size === 's',
  }))
}

export function encodeBgapi<Name extends BgapiCommand>(name: Name, parameters: BgapiParameters<Name>): Uint8Array {
  const { header, fields } = commands.get(name)!
  const payload = fields.flatMap(({ name, length, isArray }) => {
    const value = (parameters as Record<string, number | Uint8Array>)[name]!
    if (!isArray) return toLittleEndianBytes(value as number, length)
    const bytes = [...(value as Uint8Array)]
    return length ? bytes : [bytes.length, ...bytes]
  })
  return Uint8Array.from([0, payload.length, ...header, ...payload])
}

/** Decodes a message of the dongle. Returns undefined if its type is unknown. Missing bytes at the end count as 0. */
export function decodeBgapi(packet: readonly number[]): BgapiMessage | undefined {
  const [type, , classId, id] = packet
  const definition = messages.get(`${[type, classId, id]}`)
  if (!definition) return undefined
  let at = 4
  const take = (length: number) => packet.slice(at, (at += length))
  const values = definition.fields.map(({ name, length, isArray, isSigned }) => {
    const bytes = take(length ?? take(1)[0] ?? 0)
    return [name, isArray ? Uint8Array.from(bytes) : readLittleEndian(bytes, isSigned)]
  })
  return { ...definition, fields: Object.fromEntries(values) } as unknown as BgapiMessage
}

/** Finds the dongle's messages in a stream of bytes. The header of a message is recognised by four bits that are always zero. */
export const bgapiFrames = (onSkipped: (bytes: readonly number[]) => void) =>
  new FrameReader({ isStart: (byte) => (byte & 0x78) === 0, lengthOf: (first, second) => 4 + second + 256 * (first & 3) }, onSkipped)
