// Who writes to the demo's contact centre: people of the contact book, and some that it doesn't know.
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { customers, international, stranger } from '#sandbox/company/outsiders.ts'
import type { Customer, ServedChannel } from '#sandbox/centre/conversation.ts'

export interface Writer {
  name: string
  number?: string
  email?: string
  /** The id by which Facebook knows the person. */
  facebook?: string
  /** The person's picture on Facebook, a file of the demo. */
  picture?: string
}

export const writers = {
  helga: {
    ...customers.helga,
    email: 'helga.brandt@nordhavn.example',
    facebook: '7100000612',
    picture: 'pier.jpg',
  },
  oliver: { ...customers.oliver, email: 'o.whitcombe@barrier.example' },
  camille: customers.camille,
  marcus: { ...customers.marcus, facebook: '7100000143', picture: 'mast.jpg' },
  dana: { ...customers.dana, email: 'dana.whitfield@prairie.example' },
  aaliyah: { name: 'Aaliyah Mensah', number: '00442079460410', email: 'aaliyah@volta.example' },
  anders: { name: 'Anders Vik', email: 'anders@fjordferries.example' },
  layla: { name: 'ليلى الخطيب', number: '0012025550163', email: 'layla@aqaba.example' },
  jonas: { name: 'Jonas Petersen', number: '0046701740620', email: 'jonas@skagenwind.example' },
  trickster: { name: 'Larkfield Sign-in', email: 'security@larkfield-login.example' },
  taro: { name: '佐藤 太郎', number: '0012025550161' },
  nobody: { ...stranger, name: '' },
} satisfies Record<string, Writer>

/** The person's address in a channel; nothing where the channel doesn't reach them. */
export function addressOf({ number, email, facebook }: Writer, channel: ServedChannel): string | undefined {
  const mobile = number && international(number)
  return {
    [OmniChannel.EMAIL]: email,
    [OmniChannel.FACEBOOK]: facebook,
    [OmniChannel.LIVECHAT]: `visitor-${number ?? email?.split('@')[0]}`,
    [OmniChannel.SMS]: mobile,
    [OmniChannel.VOICE]: number,
    [OmniChannel.WHATSAPP]: mobile,
  }[channel]
}

/** The person as a channel knows them. */
export function asCustomer(writer: Writer, channel: ServedChannel): Customer {
  const { name, number, email, picture } = writer
  const id = addressOf(writer, channel) ?? name
  const givesAddress = channel === OmniChannel.EMAIL || channel === OmniChannel.LIVECHAT
  const hasNumber = channel !== OmniChannel.FACEBOOK && !givesAddress
  return {
    id,
    name,
    ...(givesAddress && email && { email }),
    ...(hasNumber && number && { number: id }),
    ...(channel === OmniChannel.FACEBOOK && picture && { picture }),
  }
}
