// What the composer of a conversation holds before it is sent.

export class SmsDraftMessage {
  content = ''
  /** Each message has a list of its own, which may still be filled when the message is sent. */
  files: File[] = []
}
