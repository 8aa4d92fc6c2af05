// Requests about the user: phone, picture and voicemail. Each sends one frame; the PBX reports what became of it.
import type { AccountRequest } from '#ui/session/account.wire.ts'
import type { DescribedNumber } from '#ui/session/directory.wire.ts'
import { send } from '#ui/session/link/link.ts'
import type { ChatMessage } from '#ui/state/session/proxyEvents.ts'
import type { VoicemailFolder, VoicemailRequest } from '#ui/session/voicemail.wire.ts'

const request = (message: AccountRequest | VoicemailRequest) => send(message)

export function setCallerIDStatus(state: 0 | 1 | 2): void {
  request({ action: 'block_callerid', state })
}

export function setPhoneNumbers(numbers: DescribedNumber[]): void {
  request({ action: 'set_phone_numbers', mobile_phones: numbers })
}

export function setAvatar(picture: string, fileExtension: string): void {
  request({ action: 'set_avatar', content: picture, format: fileExtension })
}

export function resetAvatar(): void {
  request({ action: 'reset_avatar' })
}

export function requestAttention(extension: string): void {
  request({ action: 'ue_nudge', extension })
}

export function sendMessage(message: ChatMessage): void {
  send({ action: 'chat_action_send_msg', ...message })
}

export function moveVoicemail(file_name: string, folder: VoicemailFolder, to_folder: VoicemailFolder): void {
  request({ action: 'move_voicemail', file_name, folder, to_folder })
}

export function deleteVoicemail(file_name: string, folder: VoicemailFolder): void {
  request({ action: 'delete_voicemail', file_name, folder })
}

export function getVoicemail(file_name: string, folder: VoicemailFolder, actionid: string): void {
  request({ action: 'get_voicemail', file_name, folder, actionid })
}
