// Everybody in the meeting, joined from all who know something about them: the meeting server, the rooms and the chat.
import { defineStore } from 'pinia'
import { nameOrEmpty } from '#ui/foundation/checks.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { MEETING_SIP_PREFIX, type AudioStatusRecord } from '#ui/meetings/media.wire.ts'
import { MeetingParticipantRole as Role, type MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import { keyOfParticipant } from '#ui/meetings/records/meeting.ts'
import { store } from '#ui/state/store.ts'

export interface MeetingParticipant {
  /** This person's, in this meeting. */
  readonly uuid: string
  /** On tiles and in lists; it can come later than the person. */
  displayName: string
  email: string
  extension: string
  role: Role
  /** A colleague. */
  internalUser: boolean
  presence: { video: boolean; audio: boolean; chat: boolean; screen: boolean }
  audioStatus: AudioStatusRecord
  raisedHand: boolean
  /** An address that can be shown as it is; empty for none. A colleague's photo is in the directory. */
  avatar: string
  /** It is on, also while nobody here sees it. */
  hasCamera: boolean
  /** The camera's picture, once it has been shown and while it is sent. It moves for as long as this person is shown. Not watched in depth: a stream is no plain record. */
  video: MediaStream | null
  /** In seconds since the epoch: 0 while talking, -1 for those who haven't spoken. */
  endSpeakingTime: number
  /** An organizer has taken this person out of the meeting. */
  deleted: boolean
}

type Presence = MeetingParticipant['presence']
type Said<Fields> = { [Name in keyof Fields]?: Fields[Name] | undefined }
export type ParticipantChange = Said<Omit<MeetingParticipant, 'uuid' | 'presence'>> & {
  uuid: string
  presence?: Said<Presence>
}

const newParticipant = (uuid: string): MeetingParticipant => ({
  uuid,
  displayName: '',
  email: '',
  extension: '',
  role: Role.REGULAR,
  internalUser: false,
  presence: { video: false, audio: false, chat: false, screen: false },
  audioStatus: { audio: false, mute: true, talking: false },
  raisedHand: false,
  avatar: '',
  hasCamera: false,
  video: null,
  endSpeakingTime: -1,
  deleted: false,
})

export const isPresent = ({ presence: { video, audio, chat }, deleted }: MeetingParticipant): boolean =>
  !deleted && (video || audio || chat)

/** By more than an address: guests give their name only to the room. */
export const isNamed = ({ uuid, displayName }: Pick<MeetingParticipant, 'uuid' | 'displayName'>): boolean =>
  displayName !== '' && displayName !== uuid && !displayName.includes('@')

/** Who talks comes first, then who has spoken last. */
const speakingRank = ({ endSpeakingTime }: MeetingParticipant) =>
  endSpeakingTime === 0 ? Infinity : endSpeakingTime

/** One list for as long as the same people are in it, so that a change of one of them draws only what shows that one. */
function steady(): (people: MeetingParticipant[]) => MeetingParticipant[] {
  let last: MeetingParticipant[] = []
  return (people) => {
    if (people.length !== last.length || people.some((one, at) => one !== last[at])) last = people
    return last
  }
}
const steadyPresent = steady()
const steadySpeakers = steady()

/** Also with other accents, spaces or signs that nobody sees. */
export const names = new Intl.Collator(undefined, { sensitivity: 'base', ignorePunctuation: true })

/**
 * What the directory knows of somebody. Only the extension, which the meeting server gives, makes a colleague: a guest may
 * have typed any e-mail address. Whoever dials in is named by the number alone.
 */
function describe({ email, extension, ...rest }: MeetingParticipant): Partial<MeetingParticipant> {
  const { contacts } = store.state
  const displayName = nameOrEmpty(rest.displayName)
  const colleague = contacts?.getByExtension(extension)
  if (extension && colleague) return { displayName: displayName || colleague.name, internalUser: true }
  // A guest may go by any name, but isn't taken for a colleague.
  const isGuest = email && !extension
  if (isGuest && displayName && contacts?.array.some(({ name }) => names.compare(name, displayName) === 0))
    return { displayName: `${displayName} (${t('meeting.external-participant')})` }
  return { displayName: (!email && contacts?.getByExtension(displayName)?.name) || displayName || email }
}

/** What isn't said stays as it is. */
const said = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Fields

export const useParticipantsStore = defineStore('meetingParticipants', {
  ends: 'user',
  state: () => ({
    /** By uuid, in the order in which they were first heard of. */
    participants: new Map<string, MeetingParticipant>(),
  }),
  getters: {
    ownUuid: (): string => useOngoingMeetingStore().meetingData?.uuid ?? '',
    /** The user. */
    own(): MeetingParticipant | undefined {
      return this.participants.get(this.ownUuid)
    },
    present: ({ participants }): MeetingParticipant[] =>
      steadyPresent([...participants.values()].filter(isPresent)),
    /** Everybody who belongs to it, once: a guest who comes back is somebody new to the server, and who is asked again may be. */
    listed({ participants }): MeetingParticipant[] {
      const people = [...participants.values()].filter(({ deleted }) => !deleted)
      const absentFirst = people.toSorted((a, b) => Number(isPresent(a)) - Number(isPresent(b)))
      const last = new Map(absentFirst.map((person) => [keyOfParticipant(person), person]))
      return people.filter((person) => {
        const key = keyOfParticipant(person)
        return !key || isPresent(person) || last.get(key) === person
      })
    },
    /** The others who are there, by who speaks. Whoever shares a screen is put first by the layouts. */
    speakers(): MeetingParticipant[] {
      const others = this.present.filter(({ uuid }) => uuid !== this.ownUuid)
      // Two who talk stay as they are: infinity less infinity is no number.
      return steadySpeakers(others.sort((a, b) => speakingRank(b) - speakingRank(a) || 0))
    },
    isOwnLeader(): boolean {
      return (this.own?.role ?? Role.REGULAR) >= Role.COORGANIZER
    },
    /** The meeting's own mixer is in its rooms, too. Whom the meeting knows by name is somebody, whatever the name. */
    isMixer:
      ({ participants }) =>
      (uuid: string, displayName: string): boolean => {
        const known = participants.get(uuid)
        return displayName.startsWith(MEETING_SIP_PREFIX) && !(known && isNamed(known))
      },
    getParticipantById:
      ({ participants }) =>
      (uuid: string): MeetingParticipant | undefined =>
        participants.get(uuid),
  },
  actions: {
    /** What the change doesn't say stays. Without a meeting it is late news of the last one. */
    addOrUpdateParticipant({ uuid, presence, ...change }: ParticipantChange) {
      if (!this.ownUuid) return
      const known = this.participants.get(uuid)
      const participant = known ?? newParticipant(uuid)
      const { displayName } = participant
      Object.assign(participant, said(change))
      Object.assign(participant.presence, said(presence ?? {}))
      // The own name is known best here, and a guest's can be older than the list that lacks it.
      const isKept =
        uuid === this.ownUuid ? displayName : isNamed({ uuid, displayName }) && !isNamed(participant)
      if (isKept) participant.displayName = displayName
      if (change.displayName || change.email || change.extension)
        Object.assign(participant, describe(participant))
      participant.role = this.roleOf(participant)
      if (known) return
      this.forgetEarlier(participant)
      this.participants.set(uuid, participant)
    },
    /** Guests lead nobody, and without co-organizers only the organizer does. */
    roleOf({ uuid, role, internalUser }: MeetingParticipant): Role {
      const { organizerUuid, hasFeature } = useOngoingMeetingStore()
      if (uuid === this.ownUuid) return internalUser ? role : Role.REGULAR
      if (uuid === organizerUuid) return Role.ADMINISTRATOR
      const mayLead = role === Role.ADMINISTRATOR || hasFeature('multipleOrganizers')
      return mayLead ? role : Role.REGULAR
    },
    /** Whoever was taken out and is asked again has a new uuid, as has who was invited and comes now. */
    forgetEarlier({ extension, email }: MeetingParticipant) {
      for (const { uuid, deleted, ...earlier } of this.participants.values()) {
        const isSame = (extension && extension === earlier.extension) || (email && email === earlier.email)
        if (isSame && (deleted || uuid === keyOfParticipant(earlier))) this.participants.delete(uuid)
      }
    },
    /** As the meeting server lists them. Who has never been here may have no uuid yet. */
    addListed(records: readonly MeetingParticipantRecord[]) {
      for (const { uuid, name, email, extension, role } of records)
        this.addOrUpdateParticipant({
          uuid: uuid || keyOfParticipant({ extension, email }),
          displayName: name,
          email,
          extension,
          role,
        })
    },
    /** To be called when the directory has come, or come back after a lost link. */
    describeAnew() {
      for (const participant of this.participants.values()) Object.assign(participant, describe(participant))
    },
    /** The record stays, marked. A guest who has come back has several. */
    markDeleted(gone: Partial<Pick<MeetingParticipantRecord, 'uuid' | 'extension' | 'email'>>) {
      const name = (['uuid', 'extension', 'email'] as const).find((field) => gone[field])
      if (!name) return
      for (const one of this.participants.values()) if (one[name] === gone[name]) one.deleted = true
    },
    /** As the room of pictures tells it. */
    setParticipantAudioStatus(uuid: string, audioStatus: AudioStatusRecord) {
      const { audio, talking } = audioStatus
      const hasTalked = this.participants.get(uuid)?.endSpeakingTime === 0
      // Whoever only mutes hasn't spoken, and keeps the place.
      const endSpeakingTime = talking ? 0 : hasTalked ? Math.round(Date.now() / 1000) : undefined
      this.addOrUpdateParticipant({ uuid, audioStatus, endSpeakingTime, presence: { audio } })
    },
  },
})
