// The choices of the filters that the tables of conversations have in common.
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useAppLocale } from '#ui/foundation/internationalisation.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { getTranslatedChannel } from '#ui/widgets/channels/channelNames.ts'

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
