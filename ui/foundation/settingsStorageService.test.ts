// Settings as they are read when nobody has written them, when somebody wrote nonsense, and when two users did.
import '#ui/testing/page.ts'
import { beforeEach, expect, test } from 'vitest'
import { SettingsStorageService as settings } from '#ui/foundation/settingsStorageService.ts'

beforeEach(() => localStorage.clear())

test('a new user reads defaults', () => {
  expect([
    settings.getSortingContactsByStatus('nora'),
    settings.getContactsGridView('nora'),
    settings.getShowingModalEnabled('nora', 'supervise-info'),
    settings.getChatListMode('nora'),
    settings.getThreadPanelWidth('nora') > 0,
  ]).toEqual([true, false, true, 0, true])
})

test.each([
  ['settings-contacts-grid-view-', 'TRUE', () => settings.getContactsGridView('nora'), false],
  ['settings-external-contacts-page-size-', '-5', () => settings.getExternalContactsPageSize('nora'), null],
  ['settings-external-contacts-page-size-', 'abc', () => settings.getExternalContactsPageSize('nora'), null],
  ['settings-external-contacts-page-size-', '25', () => settings.getExternalContactsPageSize('nora'), 25],
  ['settings-table-columns-calls-', '{', () => settings.getTableColumnVisibility('nora', 'calls'), null],
])('%s holding "%s"', (key, stored, read, expected) => {
  localStorage.setItem(`${key}nora`, stored)
  expect(read()).toBe(expected)
})

test('an unknown theme is forgotten', () => {
  localStorage.setItem('settings-theme', 'Blue')
  expect(settings.getTheme()).toBe('System Settings')
  expect(localStorage.getItem('settings-theme')).toBeNull()
})

test('each width and each dialog of each user stands for itself', () => {
  settings.setDirectorySidebarWidth('nora', 280)
  settings.setThreadPanelWidth('nora', 400)
  expect(JSON.parse(localStorage.getItem('settings-layout-nora')!)).toEqual({
    directoryWidth: 280,
    threadPanelWidth: 400,
  })
  settings.setShowingModalEnabled('nora', 'download-unsafe-file', false)
  expect(settings.getShowingModalEnabled('nora', 'download-unsafe-file')).toBe(false)
  expect(settings.getShowingModalEnabled('nora', 'supervise-info')).toBe(true)
  expect(settings.getShowingModalEnabled('tomas', 'download-unsafe-file')).toBe(true)
})
