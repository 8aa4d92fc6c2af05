// The one codec of the rooms, and what a client may do with it.
import type { RoomCapabilities } from '#ui/meetings/room.wire.ts'

export const VIDEO_PAYLOAD_TYPE = 101
/** How many steps a second a video's time stamps have. */
export const VIDEO_CLOCK_RATE = 90_000

const vp8 = {
  name: 'VP8',
  mimeType: 'video/VP8',
  clockRate: VIDEO_CLOCK_RATE,
  parameters: {},
  rtcpFeedback: [
    { type: 'nack' },
    { type: 'nack', parameter: 'pli' },
    { type: 'ccm', parameter: 'fir' },
    { type: 'goog-remb' },
  ],
}

export const videoCodec = { ...vp8, payloadType: VIDEO_PAYLOAD_TYPE }

/** The header extension in which packets name the layer that they belong to. */
export const LAYER_ID_EXTENSION = 'urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id'

export const capabilities: RoomCapabilities = {
  codecs: [{ ...vp8, kind: 'video', preferredPayloadType: VIDEO_PAYLOAD_TYPE }],
  headerExtensions: [
    { kind: 'video', uri: 'urn:ietf:params:rtp-hdrext:sdes:mid', preferredId: 1 },
    { kind: 'video', uri: LAYER_ID_EXTENSION, preferredId: 2 },
  ],
  fecMechanisms: [],
}
