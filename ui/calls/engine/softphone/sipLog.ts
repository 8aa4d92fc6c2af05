// The SIP library's lines in the page's log, without the keys that were pressed and the answers to challenges.
import { logger } from '#ui/foundation/logger.ts'

const hideSecrets = (text: string) =>
  text.replace(/^((?:Proxy-)?Authorization\s*:|Signal\s*=).*$/gim, '$1 **hidden**')

export function logSipLine(level: string, category: string, text: string): void {
  const line = hideSecrets(text)
  if (category === 'sip.Transport' && /^(?:Sending|Received)/.test(text)) logger.sip.debug(line)
  else if (level === 'error' || level === 'warn' || level === 'debug')
    logger.sip[level](`| ${category} | ${line}`)
  else logger.sip.info(`| ${category} | ${line}`)
}
