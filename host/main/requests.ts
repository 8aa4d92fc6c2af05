// The one place where pages reach the host. Each member of the bridge has a handler that says which windows may call it
// and with what; nothing else gets through.
import { ipcMain, type IpcMainEvent, type IpcMainInvokeEvent, type WebContents } from 'electron'
import * as z from 'zod'
import { customWindowNotices, notices, requests } from '#host/bridge/members.ts'
import { isOwnOrigin } from '#host/main/pages/pages.ts'
import { roleOf, type WindowRole } from '#host/main/windows/windows.ts'
import { log } from '#host/services/log/log.ts'
import type { CustomWindowNotices } from '#host/types/customWindowApi.ts'
import type { HostNotices, HostRequests } from '#host/types/desktopApi.ts'
import type { Settled } from '#host/types/members.ts'

type Contract = HostRequests & HostNotices & CustomWindowNotices
type Arguments<Member extends keyof Contract> = Parameters<Contract[Member]>
type Answer<Member extends keyof Contract> = ReturnType<Contract[Member]>
type Forms<Args extends unknown[]> = { [Place in keyof Args]-?: z.ZodType<Args[Place]> }

interface Rules<Member extends keyof Contract> {
  /** The windows that may call. */
  from: WindowRole[]
  /** The form of each argument. */
  args: Forms<Arguments<Member>>
  /** Arguments of another form are no fault: the call does nothing. */
  lenient?: boolean
}

interface Handler {
  from: WindowRole[]
  args: z.ZodType<unknown[]>
  lenient: boolean
  run: (args: never, sender: WebContents) => unknown
}

const handlers = new Map<string, Handler>()

/** Answers a member of the bridge. What the handler throws reaches the page that asked as a rejection. */
export function handle<Member extends keyof Contract>(
  member: Member,
  { from, args, lenient = false }: Rules<Member>,
  run: (args: Arguments<Member>, sender: WebContents) => Answer<Member> | Promise<Answer<Member>>,
): void {
  handlers.set(member, { from, args: z.tuple(args as unknown as [z.ZodType]), lenient, run })
}

/** The form of a record that goes from one of our pages to another, and that the host doesn't look into. */
export const passedOn = <Whole>(): z.ZodType<Whole> =>
  z.custom<Whole>((given) => typeof given === 'object' && given !== null)

/** Hears all members from now on, also those that nobody handles: their callers are told. */
export function listenToPages(): void {
  for (const member of requests)
    ipcMain.handle(member, async (event, ...args: unknown[]): Promise<Settled> => {
      try {
        return { value: await answer(member, event, args) }
      } catch (error) {
        return { error: error instanceof Error ? error.message : String(error) }
      }
    })
  for (const member of [...notices, ...customWindowNotices])
    ipcMain.on(member, (event, ...args: unknown[]) => {
      answer(member, event, args).catch((error: unknown) => log.warn(String(error)))
    })
}

async function answer(
  member: string,
  { sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent,
  args: unknown[],
): Promise<unknown> {
  const role = roleOf(sender)
  if (!role || senderFrame?.parent !== null || !isOwnOrigin(senderFrame.origin))
    throw new Error(`${member} was refused: its sender is no page of this program`)
  const handler = handlers.get(member)
  if (!handler) throw new Error(`${member} is not available`)
  if (!handler.from.includes(role)) throw new Error(`${member} is not for the ${role} window`)
  const checked = handler.args.safeParse(args)
  if (!checked.success && handler.lenient) return undefined
  if (!checked.success)
    throw new Error(`${member} got arguments of the wrong form: ${z.prettifyError(checked.error)}`)
  return await handler.run(checked.data as never, sender)
}
