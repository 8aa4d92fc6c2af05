// The SIP library's lines in the page's log, without the keys that were pressed and the answers to challenges.
import { logger } from '#ui/foundation/logger.ts'

const hideSecrets = (text: string) =>
  text.replace(/^((?:Proxy-)?Authorization\s*:|Signal\s*=).*$/gim, '$1 **hidden**')

export function logSipLine(level: string, category: string, text: string): void {
  const line = hideSecrets(text)
  if (category === 'sip.Transport' && /^(?:Sending|Received)/.test(text)) {
    logger.sip.debug(line)
    return
  }
  // `join` copies the texts. A concatenation would refer to them, and an id that was cut out of a SIP message would keep the
  // whole message in memory for as long as the log has the line.
  const entry = ['|', category, '|', line].join(' ')
  logger.sip[level === 'error' || level === 'warn' || level === 'debug' ? level : 'info'](entry)
}
