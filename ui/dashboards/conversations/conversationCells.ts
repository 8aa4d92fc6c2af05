// What the tables of conversations have in common: their cells, and the choices of their filters.
import { format } from 'date-fns'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { t, useAppLocale } from '#ui/foundation/internationalisation.ts'
import { isSameDate } from '#ui/foundation/time/dateLabels.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { getTranslatedChannel } from '#ui/widgets/channels/channelNames.ts'

/** From seconds since the epoch. */
export function showTime(seconds: number): string {
  if (!seconds) return '-'
  const date = new Date(seconds * 1000)
  const now = new Date()
  if (isSameDate(date, now)) return `${t('time.today')}, ${format(date, 'HH:mm')}`
  if (isSameDate(date, new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1)))
    return `${t('time.yesterday')}, ${format(date, 'HH:mm')}`
  return format(date, 'MMMM do, yyyy, HH:mm')
}

interface Choice {
  id: string
  value: string
}

export function sortChoices(choices: Choice[]): Choice[] {
  const { compare } = useAppLocale().collator.value
  return choices.sort((a, b) => compare(a.value, b.value))
}

export const agentOptions = (): Choice[] =>
  sortChoices(useAgentsStore().agentsList.map(({ id, name }) => ({ id, value: name })))

const getAvailableChannels = () =>
  Object.values(OmniChannel).filter((channel) => channel !== OmniChannel.UNKNOWN)

export const channelOptions = (): Choice[] =>
  sortChoices(
    getAvailableChannels().map((channel) => ({ id: channel, value: getTranslatedChannel(channel) })),
  )
