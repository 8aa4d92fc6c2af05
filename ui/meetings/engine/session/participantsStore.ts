// Everybody in the meeting, joined from all who know something about them: the meeting server, the rooms and the chat.
import { defineStore } from 'pinia'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import type { AudioStatusRecord } from '#ui/meetings/media.wire.ts'
import { MeetingParticipantRole as Role } from '#ui/meetings/meetings.wire.ts'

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
  /** An address; empty for none. */
  avatar: string
  /** The camera's picture, while it is sent and received. Not watched in depth: a stream is no plain record. */
  video: MediaStream | null
  /** In seconds since the epoch: 0 while talking, -1 for those who haven't spoken. */
  endSpeakingTime: number
  /** Records on the own computer. */
  recording: boolean
  /** An organizer has taken this person out of the meeting. */
  deleted: boolean
}

type Presence = MeetingParticipant['presence']
export type ParticipantChange = Partial<Omit<MeetingParticipant, 'uuid' | 'presence'>> & {
  uuid: string
  presence?: Partial<Presence>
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
  video: null,
  endSpeakingTime: -1,
  recording: false,
  deleted: false,
})

export const isPresent = ({ presence: { video, audio, chat }, deleted }: MeetingParticipant): boolean =>
  !deleted && (video || audio || chat)

/** Who talks comes first, then who has spoken last. */
const speakingRank = ({ endSpeakingTime }: MeetingParticipant) =>
  endSpeakingTime === 0 ? Infinity : endSpeakingTime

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
    present: ({ participants }): MeetingParticipant[] => [...participants.values()].filter(isPresent),
    /** The others who are there, by who speaks. Whoever shares a screen is put first by the layouts. */
    speakers(): MeetingParticipant[] {
      return this.present
        .filter(({ uuid }) => uuid !== this.ownUuid)
        .sort((a, b) => speakingRank(b) - speakingRank(a) || 0)
    },
    isOwnLeader(): boolean {
      return (this.own?.role ?? Role.REGULAR) >= Role.COORGANIZER
    },
    getParticipantById:
      ({ participants }) =>
      (uuid: string): MeetingParticipant | undefined =>
        participants.get(uuid),
  },
  actions: {
    /** What the change doesn't say stays. */
    addOrUpdateParticipant({ uuid, presence, ...change }: ParticipantChange) {
      if (!this.participants.has(uuid)) this.participants.set(uuid, newParticipant(uuid))
      const participant = this.participants.get(uuid)
      if (participant)
        Object.assign(participant, change, { presence: { ...participant.presence, ...presence } })
    },
  },
})
