// Turns the room's records into those of the media library, which is one version ahead of the room, and back.
import type { types } from 'mediasoup-client'
import {
  layers,
  type RoomCapabilities,
  type RoomFeedback,
  type RoomRtpParameters,
} from '#ui/meetings/room.wire.ts'

type Uri = types.RtpHeaderExtensionUri

const nameOf = (mimeType: string) => mimeType.split('/')[1] ?? ''
const withParameter = ({ type, parameter = '' }: RoomFeedback) => ({ type, parameter })

export const capabilitiesFromRoom = ({
  codecs,
  headerExtensions,
}: RoomCapabilities): types.RtpCapabilities => ({
  codecs: codecs
    // The library adds the codecs for repeated packets by itself.
    .filter(({ name }) => name !== 'rtx')
    .map(({ name: _name, rtcpFeedback = [], ...codec }) => ({
      ...codec,
      rtcpFeedback: rtcpFeedback.map(withParameter),
    })),
  headerExtensions: headerExtensions.map(({ kind, uri, preferredId }) => ({
    kind,
    uri: uri as Uri,
    preferredId,
    preferredEncrypt: false,
    direction: 'sendrecv',
  })),
})

export const capabilitiesForRoom = ({
  codecs = [],
  headerExtensions = [],
}: types.RtpCapabilities): RoomCapabilities => ({
  codecs: codecs.map((codec) => ({
    ...codec,
    name: nameOf(codec.mimeType),
    parameters: codec.parameters as Record<string, string | number>,
  })),
  headerExtensions: headerExtensions.map(({ kind, uri, preferredId }) => ({ kind, uri, preferredId })),
  fecMechanisms: [],
})

/** @param mid an id for this stream alone: with a shared one, receiving several streams at once fails */
export const parametersFromRoom = (
  { codecs, headerExtensions, encodings, rtcp }: RoomRtpParameters,
  mid: string,
): types.RtpParameters => ({
  mid,
  codecs: codecs.map(({ name: _name, rtcpFeedback = [], ...codec }) => ({
    ...codec,
    rtcpFeedback: rtcpFeedback.map(withParameter),
  })),
  headerExtensions: headerExtensions.map(({ uri, id }) => ({ uri: uri as Uri, id })),
  encodings: encodings.map(({ ssrc, rtx }) => ({ ...(ssrc && { ssrc }), ...(rtx && { rtx }) })),
  rtcp: { cname: rtcp.cname, reducedSize: true },
})

export const parametersForRoom = ({
  mid = '',
  codecs,
  headerExtensions = [],
  encodings = [],
  rtcp,
}: types.RtpParameters): RoomRtpParameters => ({
  muxId: mid,
  codecs: codecs.map((codec) => ({
    ...codec,
    name: nameOf(codec.mimeType),
    parameters: codec.parameters as Record<string, string | number>,
  })),
  headerExtensions: headerExtensions.map(({ uri, id }) => ({ uri, id })),
  encodings: encodings.map(({ ssrc, rid, rtx }, at) =>
    encodings.length > 1
      ? { ...(rid && { encodingId: rid }), ...(layers[at] && { profile: layers[at] }) }
      : { ...(ssrc && { ssrc }), ...(rtx && { rtx }) },
  ),
  // The room refuses layers without a `cname`, and the library gives them none.
  rtcp: { ...rtcp, cname: rtcp?.cname || 'camera', mux: true },
})
