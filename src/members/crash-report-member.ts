/*
 * Turns the signed-in member into a flat record of strings and puts it on the message bus from a
 * MobX reaction. A change to `current`, or to an observable field that the record uses, sends the
 * whole record again. While nobody is signed in nothing is sent, so a sign-out doesn't replace the
 * last record.
 */
import { autorun } from 'mobx'
import { BusValueProducer, type BusValues } from '../core/bus/bus-values'
import type { MessageBus } from '../core/bus/message-bus'
import { translate } from './locale/catalog'
import type { Member } from './member'
import type { MemberService } from './member-service'
import { genderNames } from './messages'

/**
 * Sends the signed-in member's profile to all processes, which add it to their crash reports. Returns a function that stops the sending.
 */
export function publishCrashReportMember(members: Pick<MemberService, 'current'>, messageBus: MessageBus): () => void {
  const producer = new BusValueProducer('RaygunMemberCustomDataFromMainRenderer', messageBus)
  return autorun(() => members.current && producer.produce(describe(members.current)))
}

/**
 * Runs inside the reaction, so what it reads is tracked. That includes the language behind
 * `translate`.
 */
function describe(member: Member): BusValues['RaygunMemberCustomDataFromMainRenderer'] {
  const { genderId } = member
  return {
    Email: member.email,
    Gender: genderId !== null && genderId in genderNames ? translate(genderNames[genderId]) : '',
    FirstName: member.firstName,
    LastName: member.lastName,
    Name: member.username,
    Ftp: `${member.ftp}`,
    WeightKg: `${member.weightKg}`,
    WheelCirc: `${member.wheelCircumference}`,
    CadenceTrigger: `${member.isCadenceTriggeringPermitted}`,
    ShowText: `${!member.isWorkoutTextHidden}`,
    IsMetric: `${member.isMetric}`,
    IsSoundMuted: `${member.isWorkoutTextSoundMuted}`,
  }
}
