import { expect, test } from 'vitest'
import { BusValueConsumer, BusValueProducer } from './bus-values'
import { MessageBus } from './message-bus'

test('Subscribers get a value whether they ask before or after it is produced', () => {
  const bus = new MessageBus()
  const heard: string[] = []
  const consumer = () => new BusValueConsumer('WebSocketPort', bus)
  const end = consumer().whenValue((port) => heard.push(`early ${port}`))
  consumer().whenValueOnce((port) => heard.push(`once ${port}`))
  new BusValueConsumer('SystemInfo', bus).whenValue((text) => heard.push(text))

  const producer = new BusValueProducer('WebSocketPort', bus)
  consumer().whenValueOnce((port) => heard.push(`unanswered ${port}`))
  expect(heard).toEqual([])
  producer.produce(4100)
  expect(heard).toEqual(['early 4100', 'once 4100', 'unanswered 4100'])
  consumer().whenValueOnce((port) => heard.push(`late ${port}`))
  expect(heard.slice(3)).toEqual(['early 4100', 'late 4100'])
  end()
  producer.produce(4200)
  expect(heard).toHaveLength(5)
})
