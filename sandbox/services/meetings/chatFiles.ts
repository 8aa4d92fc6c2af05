// The files that people send in a meeting's chat, and their photos.
import { basename, extname } from 'node:path'
import mime from 'mime'
import { drawPortrait } from '#sandbox/company/portraits.ts'
import { readDemoFile } from '#sandbox/files/demoFiles.ts'
import { MeetingPath } from '#sandbox/meetings/paths.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Service } from '#sandbox/services/service.ts'

type Bytes = Uint8Array<ArrayBuffer>

/** A portrait's address ends in the second half of its type, "image/png". */
const PORTRAIT_EXTENSION = '.png'

/** The path of the portrait of somebody whom the sandbox draws. */
export const portraitPath = (uuid = ''): string => `${MeetingPath.AVATARS}${uuid}${PORTRAIT_EXTENSION}`

export const MAX_FILE_BYTES = 10 * 1024 ** 2

const refuse = (status: number) => new Response(null, { status })

const answerWith = (bytes: Bytes, type: string) =>
  new Response(bytes, {
    headers: {
      'Content-Type': type,
      'Content-Length': String(bytes.length),
    },
  })

export function meetingFiles(pbx: Pbx): Service {
  const { meetings } = pbx
  const { files, photos } = pbx.keep('meeting files', () => ({
    /** The files of chats, by path. */
    files: new Map<string, Bytes>(),
    photos: new Map<string, Bytes>(),
  }))

  /** Whether the request comes from somebody who may see photos: everybody in the meeting, also once it is over. */
  function isInMeeting(authorization: string | null): boolean {
    const [scheme, proof = ''] = authorization?.split(' ') ?? []
    const [uuid = '', id = ''] = Buffer.from(proof, 'base64').toString().split(':')
    return scheme === 'Basic' && !!meetings.get(id)?.participants.some((one) => one.uuid === uuid)
  }

  function portraitOf(path: string): Bytes | undefined {
    const uuid = basename(path, PORTRAIT_EXTENSION)
    const known = [...meetings.data.meetings.values()].flatMap(({ participants }) => participants)
    const person = known.find((one) => one.uuid === uuid)
    return person && drawPortrait(person.extension ?? '')
  }

  return {
    web: {
      async [MeetingPath.FILES](request) {
        const { pathname } = new URL(request.url)
        if (request.method !== 'POST') {
          const bytes = files.get(pathname) ?? readDemo(pathname)
          const type = mime.getType(pathname) ?? 'application/octet-stream'
          return bytes ? answerWith(bytes, type) : refuse(404)
        }
        // An address for an upload serves only once.
        if (files.has(pathname)) return refuse(409)
        const bytes = new Uint8Array(await request.arrayBuffer())
        if (bytes.length > MAX_FILE_BYTES) return refuse(413)
        files.set(pathname, bytes)
        return refuse(201)
      },
      async [MeetingPath.AVATARS](request) {
        const { pathname } = new URL(request.url)
        if (!isInMeeting(request.headers.get('Authorization'))) return refuse(401)
        if (request.method === 'POST') {
          photos.set(pathname, new Uint8Array(await request.arrayBuffer()))
          return refuse(200)
        }
        const photo = photos.get(pathname) ?? portraitOf(pathname)
        return photo ? answerWith(photo, `image/${extname(pathname).slice(1)}`) : refuse(404)
      },
    },
  }
}

function readDemo(pathname: string): Bytes | undefined {
  try {
    return readDemoFile(basename(pathname))
  } catch {
    return undefined
  }
}
