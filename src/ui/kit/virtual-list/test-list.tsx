/*
 * Sample data and a list component to try out the virtual list. `Workouts` builds the observable
 * items, and `WorkoutList` hands them to the container in a box of fixed size, passing on any
 * props it's given.
 */
import { observable } from 'mobx'
import { useState } from 'react'
import { Paragraph } from '../text'
import { VirtualListContainer, type VirtualListContainerProps } from './virtual-list-container'
import { VirtualListDataSource } from './virtual-list-data-source'

export interface Workout {
  id: number
  lines: number
}

export class Workouts extends VirtualListDataSource<Workout> {
  readonly items
  getId = ({ id }: Workout) => id

  constructor(count: number) {
    super()
    // Line counts repeat as 1, 2, 3, so with dynamic heights the rows are 44, 88 and 132 px high.
    const all = Array.from({ length: count }, (_, id) => observable({ id, lines: 1 + (id % 3) }))
    // The items are observable already, so the array keeps them as they are.
    this.items = observable.array(all, { deep: false })
  }
}

/** A sample list of 20,000 workouts that renders only the visible ones, for the component gallery and tests. */
export const WorkoutList = (props: Partial<VirtualListContainerProps<Workout>>) => {
  const [dataSource] = useState(() => new Workouts(20_000))
  return (
    <div style={{ width: 320, height: 400 }}>
      <VirtualListContainer dataSource={dataSource} itemHeight={44} {...props}>
        {({ item }) => (
          <div style={{ boxSizing: 'border-box', height: 44 * (props.dynamicItemHeight ? item.lines : 1), padding: 10 }}>
            <Paragraph>Workout {item.id + 1}</Paragraph>
          </div>
        )}
      </VirtualListContainer>
    </div>
  )
}
