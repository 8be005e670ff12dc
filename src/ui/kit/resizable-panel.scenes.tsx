import { Row } from './gallery/layout'
import { ResizablePanel, type ResizablePanelProps } from './resizable-panel'
import { Paragraph } from './text'

const Example = (props: Omit<ResizablePanelProps, 'children'>) => (
  <div style={{ width: 260, height: 324, border: '1px solid #838383' }}>
    <ResizablePanel {...props}>
      {{
        top: ({ height }) => <Paragraph>{height} pixels</Paragraph>,
        bottom: ({ height }) => <Paragraph>{height} pixels</Paragraph>,
        accessory: <Paragraph level="micro">Intervals</Paragraph>,
      }}
    </ResizablePanel>
  </div>
)

export const Panels = () => (
  <Row>
    <Example />
    <Example initialTopPixels={60} sectionConstraint={{ section: 'top', minHeight: 30, maxHeight: 60, unit: 'percent' }} />
    <Example disableResize initialTopPixels={200} />
  </Row>
)
