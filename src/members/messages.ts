import { GenderId } from '../enums/member'
import { defineMessages } from './locale/catalog'

export const genderNames = defineMessages({
  [GenderId.Female]: 'Female',
  [GenderId.Male]: 'Male',
  [GenderId.NonBinary]: 'Non-binary',
  [GenderId.Custom]: 'Prefer to self-describe',
  [GenderId.PreferNotToSay]: 'Prefer not to say',
})
