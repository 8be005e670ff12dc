import type { Place, Property, Service } from '../devices/link'

/** An entry of a peripheral's attribute table. Hosts read the table from its beginning to its end. */
export interface Attribute {
  handle: number
  /** UUID of the attribute's type. Its bytes are little-endian, as the radio sends them. */
  type: Buffer
  /** The value of a declaration, which describes a service or a characteristic. */
  declares?: Buffer
  /** The last handle that belongs to a service. */
  end?: number
  /** The characteristic to which a value or its notification switch belongs. */
  place?: Omit<Place, 'id'>
  properties?: Property[]
}

export const attributeType = { service: uuidBytes('2800'), characteristic: uuidBytes('2803'), configuration: uuidBytes('2902') }

const propertyBits: Record<Property, number> = { read: 0x02, writeWithoutResponse: 0x04, write: 0x08, notify: 0x10, indicate: 0x20 }

/** Builds the attribute table of a peripheral with these services. */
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
