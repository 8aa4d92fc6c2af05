import { expect, test } from 'vitest'
import { dedupeFilePath, safeFileName } from '#host/main/files/fileNames.ts'

test.each([
  ['../../etc/passwd', 'passwd'],
  ['..\\..\\boot.ini', 'boot.ini'],
  ['C:evil.exe', 'C_evil.exe'],
  ['Q3: plan?.pdf', 'Q3_ plan_.pdf'],
  ['con.txt', '_con.txt'],
  ['..', 'download'],
  [`${'漢'.repeat(90)}.pdf`, `${'漢'.repeat(77)}.pdf`],
  [`a.${'😀'.repeat(90)}`, `a.${'😀'.repeat(58)}`],
  ['Grüße 2026.pdf', 'Grüße 2026.pdf'],
])('%s is saved as %s', (given, saved) => {
  expect(safeFileName(given)).toBe(saved)
})

test.each([
  ['/a/report.pdf', '/a/report (2).pdf'],
  ['/a.b/notes', '/a.b/notes (2)'],
  ['/a/.profile', '/a/.profile (2)'],
  ['/a/x.tar.gz', '/a/x.tar (2).gz'],
])('%s gives way as %s', (path, free) => {
  const taken = [path, free.replace('(2)', '(1)')]
  expect(dedupeFilePath(path, (place) => taken.includes(place))).toBe(free)
})
