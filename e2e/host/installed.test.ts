// The program as a company gets it: made of the files that the packager puts into its archive, and told that it is
// installed.
import { cpSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect } from 'vitest'
import { form, openMails, text } from '#e2e/contactCentre/mails.ts'
import { test } from '#e2e/journey.ts'
import { Conversation } from '#e2e/messages/conversation.ts'
import { signIn } from '#e2e/signIn.ts'
import { people } from '#sandbox/company/people.ts'
import { findBrand } from '../../build/brand.ts'
import { packagerConfig } from '../../build/packagerConfig.ts'
import { isPacked } from '../../build/testing/packager.ts'

const root = join(import.meta.dirname, '../..')

/** Lays out the files as an installer does. Only the host differs: it is the one that was built for `electron-local`. */
function install(resources: string): string {
  const { files, extraResources } = packagerConfig(findBrand('varnok'), 'nsis')
  const local = (files as string[]).map((pattern) => pattern.replace('dist/electron', 'dist/local'))
  const goesAlong = isPacked(root, ['package.json', ...local])
  const archive = join(resources, 'app')
  cpSync(root, archive, { recursive: true, filter: (path) => goesAlong(path, statSync(path)) })
  for (const { from, to } of extraResources as { from: string; to: string }[])
    cpSync(from, join(resources, to))
  return archive
}

test('an installed copy signs an agent in, answers a mail by its keys, sends a voice message, and runs no injected script', async ({
  stage,
  onTestFinished,
}) => {
  const resources = mkdtempSync(join(tmpdir(), 'varnok-installed-'))
  onTestFinished(() => rmSync(resources, { recursive: true, maxRetries: 5 }))
  const { centre } = stage.sandbox.control
  centre.startWith('nothing')
  const ann = { id: 'ann@barrier.example', name: 'Ann Lee', email: 'ann@barrier.example' }
  centre.agent('2001').pick(centre.mail('Where is our order?', { customer: ann, subject: 'Order 7714' }))

  const { page, desktop } = await stage.program({ installed: install(resources), args: ['--no-update'] })
  const errors: Error[] = []
  page.on('pageerror', (error) => errors.push(error))
  await page.locator('#host-input').fill('pbx.larkfield.test')
  const agent = people.find(({ mailbox }) => mailbox === 'agnieszka')?.account?.agent
  await signIn(page, { accounts: [stage.account('agnieszka')] }, 0, { edition: 'Agent', ...agent! })

  await openMails(page, 'Order 7714')
  await page.getByRole('article').getByText('ann@barrier.example').first().click()
  await desktop.pressControl('r')
  await text(page).and(page.locator(':focus')).waitFor()
  expect(await form(page).innerText()).toContain('ann@barrier.example')

  const everybody = await Conversation.open(page, 'All of Larkfield')
  const press = (name: string) => everybody.box.getByRole('button', { name }).click()
  await press('Record a voice message')
  await everybody.box.locator('time', { hasText: /0:(?!00)/ }).waitFor()
  await press('Stop recording')
  await press('Send')
  await everybody.list.locator('article.own').last().getByRole('button', { name: 'Play' }).waitFor()
  expect(errors).toEqual([])

  const hasRun = await page.evaluate(async () => {
    const marks = window as unknown as { injected?: string[] }
    const place = document.body.appendChild(document.createElement('div'))
    place.innerHTML = `<img src="data:," onerror="(window.injected ??= []).push('attribute')">`
    const script = document.createElement('script')
    script.textContent = "(window.injected ??= []).push('script')"
    place.append(script)
    await new Promise((resolve) => place.firstElementChild?.addEventListener('error', resolve))
    return marks.injected
  })
  expect(hasRun).toBeUndefined()
})
