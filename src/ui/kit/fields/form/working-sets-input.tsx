import { observer } from 'mobx-react-lite'
import { config } from '../../../../core/config'
import { translate } from '../../../../members/locale/catalog'
import { InformationIcon } from '../../icons/icons'
import { InlineElementText } from '../../inline-element-text'
import { kitElement } from '../../kit-element'
import { ExternalLink } from '../../links'
import { Heading, Paragraph } from '../../text'
import { colorPalette } from '../../tokens'
import { Tooltip } from '../../tooltip'
import { ErrorText } from './error-text'
import { messages } from './messages'
import { type SetStepperValue, Stepper } from './stepper'

export interface WorkingSetsErrors {
  invalidCoreSets: boolean
  invalidFullSets: boolean
  invalidLowerSets: boolean
  invalidUpperSets: boolean
}

export interface WorkingSetsInputProps {
  totalWorkingSets: number
  coreSets: number
  fullSets: number
  lowerSets: number
  upperSets: number
  setCoreSets: SetStepperValue
  setFullSets: SetStepperValue
  setLowerSets: SetStepperValue
  setUpperSets: SetStepperValue
  errors?: WorkingSetsErrors
}

const strengthSetsArticle = `${config.helpDeskAddress}/strength-sets`
const categoriesArticle = `${config.helpDeskAddress}/strength-workout-categories`

/** A form for the number of strength training sets for each part of the body. */
export const WorkingSetsInput = observer(function WorkingSetsInput({ errors, ...sets }: WorkingSetsInputProps) {
  const steppers = [
    {
      title: translate(messages.upperBody),
      value: sets.upperSets,
      setValue: sets.setUpperSets,
      hasError: errors?.invalidUpperSets,
      id: 'upperBodySetsContainer',
    },
    {
      title: translate(messages.lowerBody),
      value: sets.lowerSets,
      setValue: sets.setLowerSets,
      hasError: errors?.invalidLowerSets,
      id: 'lowerBodySetsContainer',
    },
    {
      title: translate(messages.fullBody),
      value: sets.fullSets,
      setValue: sets.setFullSets,
      hasError: errors?.invalidFullSets,
      id: 'fullBodySetsContainer',
    },
    {
      title: translate(messages.core),
      value: sets.coreSets,
      setValue: sets.setCoreSets,
      hasError: errors?.invalidCoreSets,
      id: 'coreSetsContainer',
    },
  ]
  return (
    <Column>
      <TitleRow>
        <Heading level={7} tag="h3">
          {translate(messages.workingSets)}
        </Heading>
        <Tooltip
          data-testid="workingSetsTooltip"
          toggleElement={<InformationIcon />}
          ariaLabel={translate(messages.determineWorkingSets)}
          large
        >
          <Paragraph level="small" weight="bold">
            {translate(messages.determineWorkingSets)}
          </Paragraph>
          <Paragraph level="small">{translate(messages.aboutWorkingSets)}</Paragraph>
          <Points>
            {[messages.dropSets, messages.supersets].map((id) => (
              <Paragraph key={id} tag="li" level="small">
                <InlineElementText id={id} components={[<b key="name" />]} />
              </Paragraph>
            ))}
          </Points>
        </Tooltip>
      </TitleRow>
      <Paragraph level="small">
        {translate(messages.setNumber)}{' '}
        <ExternalLink
          href={strengthSetsArticle}
          level="small"
          underline
          text={translate(messages.learnMore)}
          aria-label={translate(messages.learnMoreAboutSets)}
        />
      </Paragraph>
      {steppers.map(({ id, ...stepper }) => (
        <Stepper key={id} testID={id} {...stepper} />
      ))}
      {errors && Object.values(errors).some(Boolean) && <ErrorText>{translate(messages.invalidSets)}</ErrorText>}
      <Total>
        <Heading level={8} tag="h4">
          {translate(messages.totalWorkingSets)}
        </Heading>
        <Paragraph weight="semibold">{sets.totalWorkingSets}</Paragraph>
      </Total>
      <Paragraph level="small">
        <InlineElementText
          id={messages.learnToCategorize}
          components={[
            <ExternalLink
              key="link"
              href={categoriesArticle}
              level="small"
              underline
              aria-label={`${translate(messages.learnMore)}: ${translate(messages.categorizeArticle)}`}
            />,
          ]}
        />
      </Paragraph>
    </Column>
  )
})

const Column = kitElement('div')({ display: 'flex', flexDirection: 'column', gap: 12, marginBottom: 16 })
const TitleRow = kitElement('div')({ display: 'flex', alignItems: 'center', gap: 8 })
const Points = kitElement('ul')({ margin: 0, paddingInlineStart: 16, '& ::marker': { color: colorPalette.grey4, fontSize: '1.2rem' } })
const Total = kitElement('div')({ display: 'flex', justifyContent: 'space-between', paddingBlockStart: 8, paddingInlineEnd: 52 })
