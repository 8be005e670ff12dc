import type { Place, Property, Service } from '../devices/link'

/** An entry of the table in which a Bluetooth device lists its services and their values. Other computers read it from beginning to end. */
export interface Attribute {
  handle: number
  /** UUID that tells what kind of table entry this is. Its lowest byte comes first, as the radio sends it. */
  type: Buffer
  /** The entry's value, if the entry describes a service or a characteristic. */
  declares?: Buffer
  /** For a service: number of the last table entry that belongs to it. */
  end?: number
  /** The characteristic to which this table entry belongs, if it holds a value or switches the value's notifications. */
  place?: Omit<Place, 'id'>
  properties?: Property[]
}

export const attributeType = { service: uuidBytes('2800'), characteristic: uuidBytes('2803'), configuration: uuidBytes('2902') }

const propertyBits: Record<Property, number> = { read: 0x02, writeWithoutResponse: 0x04, write: 0x08, notify: 0x10, indicate: 0x20 }

/** Builds the table in which a Bluetooth device with these services lists them and their values. */
export function attributesOf(services: Service[]): Attribute[] {
  const attributes: Attribute[] = []
  const add = (attribute: Omit<Attribute, 'handle'>) => {
    const added: Attribute = { handle: attributes.length + 1, ...attribute }
    attributes.push(added)
    return added
  }
  for (const { uuid: service, characteristics } of services) {
    const declaration = add({ type: attributeType.service, declares: uuidBytes(service) })
    for (const { uuid: characteristic, properties } of characteristics) {
      const bits = properties.reduce((sum, property) => sum | propertyBits[property], 0)
      // The value's attribute follows its declaration.
      const valueHandle = attributes.length + 2
      const declares = Buffer.concat([Buffer.from([bits, valueHandle & 0xff, valueHandle >> 8]), uuidBytes(characteristic)])
      add({ type: attributeType.characteristic, declares })
      const value = { place: { service, characteristic }, properties }
      add({ type: uuidBytes(characteristic), ...value })
      if (properties.includes('notify') || properties.includes('indicate')) add({ type: attributeType.configuration, ...value })
    }
    declaration.end = attributes.length
  }
  return attributes
}

export function uuidBytes(uuid: string) {
  return Buffer.from(uuid, 'hex').reverse()
}
