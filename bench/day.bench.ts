// What a user of a large company feels all day: the start in the morning, opening a conversation, and the program at rest.
import { clicks } from '#bench/day/clicks.ts'
import { morning } from '#bench/day/morning.ts'
import { rest } from '#bench/day/rest.ts'
import { awaitHistory, CHATS, inLargeCompany, signInOnce } from '#bench/day/workplace.ts'
import type { Figure } from '#bench/figure.ts'
import { composer, openChat } from '#e2e/chat/steps.ts'

export default function measure(): Promise<Figure[]> {
  return inLargeCompany(async (stage) => {
    const home = await signInOnce(stage)
    const starting = await morning(stage, home)
    const program = await stage.program({ home })
    await awaitHistory(program.page)
    await openChat(program.page, `Group ${CHATS}`)
    await composer(program.page).focus()
    return [...starting, ...(await rest(stage, program)), ...(await clicks(program.page))]
  })
}
