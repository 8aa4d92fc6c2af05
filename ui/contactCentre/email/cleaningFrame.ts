// Runs in the frame that cleans mails for the page, and answers on the port with which each comes.
import { services, type Services } from '#ui/contactCentre/email/cleaningServices.ts'
import { surroundings } from '#ui/foundation/texts/cleanMail.ts'

export interface CleaningRequest {
  service: keyof Services
  html: string
  surroundings: typeof surroundings
}

const { port1: requests, port2 } = new MessageChannel()
requests.onmessage = ({ data, ports: [port] }: MessageEvent<CleaningRequest>) => {
  Object.assign(surroundings, data.surroundings)
  port?.postMessage(services[data.service](data.html))
}
parent.postMessage('ready', '*', [port2])
