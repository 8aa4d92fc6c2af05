// Where the form of a guest gets its first values from.
import '#ui/testing/page.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { readInvitation, readJoinSettings, saveJoinSettings } from '#ui/meetings/guest/joinSettings.ts'

beforeEach(() => localStorage.clear())

test('the fragment of an invitation goes before its query, and only "true" joins by itself', () => {
  expect(readInvitation({ search: '?number=111&email=a@b.c', hash: '#?number=222&autoJoin=1' })).toEqual({
    meetingNumber: '222',
    email: 'a@b.c',
    displayName: '',
    autoJoin: false,
  })
})

test('what is no record of ours counts as none, and a picture only as one', () => {
  const empty = readJoinSettings()
  for (const stored of ['{', '[]', '{"meetingDetails":7,"avatarToRemember":"https://elsewhere.example/x"}']) {
    localStorage.setItem('externalParticipantSettings', stored)
    expect(readJoinSettings()).toEqual(empty)
  }
})

test('a storage that is full keeps all but the picture', () => {
  const settings = { ...readJoinSettings(), avatarToRemember: `data:image/png;base64,${'A'.repeat(100)}` }
  const store = localStorage.setItem.bind(localStorage)
  vi.spyOn(localStorage, 'setItem').mockImplementation((key, value) => {
    if (value.includes('AAAA')) throw new DOMException('', 'QuotaExceededError')
    store(key, value)
  })
  saveJoinSettings({ ...settings, rememberCameraEnabled: true })
  expect(readJoinSettings()).toMatchObject({ avatarToRemember: '', rememberCameraEnabled: true })
})
