// Settings as they are read when nobody has written them, when somebody wrote nonsense, and when two users did.
import '#ui/testing/page.ts'
import { beforeEach, expect, test } from 'vitest'
import { SettingsStorageService as settings } from '#ui/foundation/settingsStorageService.ts'

beforeEach(() => localStorage.clear())

test('a new user reads defaults', () => {
  expect([
    settings.dialogShown('nora', 'supervise-info').get(),
    settings.chatListMode('nora').get(),
    settings.sentAttentionRequests('nora').get().size,
    settings.agentDevice('pbx.larkfield.test', 'nora').get(),
  ]).toEqual([true, null, 0, 'softphone'])
})

test.each([
  ['settings-external-contacts-page-size-', '-5', settings.externalContactsPageSize('nora'), null],
  ['settings-external-contacts-page-size-', 'abc', settings.externalContactsPageSize('nora'), null],
  ['settings-external-contacts-page-size-', '25', settings.externalContactsPageSize('nora'), 25],
  ['settings-table-columns-calls-', '{', settings.columnVisibility('nora', 'calls'), null],
  ['settings-table-columns-calls-', '{"name":1}', settings.columnVisibility('nora', 'calls'), null],
])('%s holding "%s"', (key, stored, line, expected) => {
  localStorage.setItem(`${key}nora`, stored)
  expect(line.get()).toBe(expected)
})

test('an unknown theme is forgotten', () => {
  localStorage.setItem('settings-theme', 'Blue')
  expect(settings.theme.get()).toBe('System Settings')
  expect(localStorage.getItem('settings-theme')).toBeNull()
})

test('each width and each dialog of each user stands for itself', () => {
  settings.directoryWidth('nora').set(280)
  settings.threadPanelWidth('nora').set(400)
  expect(JSON.parse(localStorage.getItem('settings-layout-nora')!)).toEqual({
    directoryWidth: 280,
    threadPanelWidth: 400,
  })
  settings.dialogShown('nora', 'download-unsafe-file').set(false)
  expect([
    settings.dialogShown('nora', 'download-unsafe-file').get(),
    settings.dialogShown('nora', 'supervise-info').get(),
    settings.dialogShown('tomas', 'download-unsafe-file').get(),
  ]).toEqual([false, true, true])
})
