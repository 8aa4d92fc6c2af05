// @vitest-environment happy-dom
// Which files are taken and where they may go; the ring's figures; when the polling runs.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { nextTick } from 'vue'
import CsvJobsButton from '#ui/contacts/import/CsvJobsButton.vue'
import UploadCSV from '#ui/contacts/import/UploadCSV.vue'
import { objectionTo } from '#ui/contacts/import/csvUpload.ts'
import { overallProgress } from '#ui/contacts/import/jobProgress.ts'
import { CSV_JOBS_POLLING_INTERVAL_MS as TICK } from '#ui/contacts/import/useCsvJobs.ts'
import type { CsvJobItem } from '#ui/contacts/records/csvJobs.ts'
import { openBookPage } from '#ui/contacts/subpage/testing/bookPage.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'

const LIMIT = 10 * 1024 * 1024
const csv = (rows: number) => new File([`first_name${'\nIda'.repeat(rows)}`], 'leads.csv')

test.each([
  ['contacts.CSV', LIMIT, /^taken$/],
  ['contacts.csv', LIMIT + 1, /10 MB/],
  ['contacts.csv.txt', LIMIT + 1, /Only .csv/],
])('%s of %i bytes', (name, size, outcome) => {
  expect(objectionTo({ name, size }) ?? 'taken').toMatch(outcome)
})

test.each([
  ['nora', 1, true],
  ['nora', 2, false],
  ['kwabena', 1, false],
])('%s drops %i files for everybody to see: may be uploaded, %s', async (user, count, isAllowed) => {
  const page = await openBookPage(UploadCSV, { user })
  await page.ready()
  const dataTransfer = { files: Array<File>(count).fill(csv(1)) }
  ;(await page.find('.csv-drop-area')).dispatchEvent(Object.assign(new Event('drop'), { dataTransfer }))
  expect(await page.canSubmit()).toBe(isAllowed)
})

test('a file whose dialog outlasts the page is taken by the one that has come back', async () => {
  const page = await openBookPage(UploadCSV)
  const field = await page.find('[type=file]')
  await page.router.push('/contacts')
  await page.router.push('/')
  await page.ready()
  Object.assign(field, { files: [csv(1)] }).dispatchEvent(new Event('change'))
  await nextTick()
  expect(await page.canSubmit()).toBe(true)
})

test('the ring shows the mean of what runs', () => {
  const upload = (progress: number) => ({ kind: 'local', status: FileStatus.UPLOADING, progress })
  const remote = (completed: number, total: number, status = 'in_progress') => ({
    kind: 'remote',
    status,
    completed,
    total,
  })
  const of = (...jobs: object[]) => Object.values(overallProgress(jobs as CsvJobItem[]))
  expect(of(upload(40), upload(100), remote(30, 60), remote(1, 9, 'cancelled'))).toEqual([2, 45])
  expect(of(remote(0, 0), remote(30, 60))).toEqual([2, 25])
  expect(of()).toEqual([0, 0])
})

test('imports are polled while one runs, through a failure too, and no longer', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const onImported = vi.fn()
  const { server, service, router } = await openBookPage(CsvJobsButton, { props: { onImported } })
  async function pollsIn(ticks: number): Promise<number> {
    server.asked.length = 0
    await vi.advanceTimersByTimeAsync(ticks * TICK + 50)
    return server.asked.filter(({ path }) => path.startsWith('/csv/status')).length
  }
  await service.fetchContactConfig()
  expect(await pollsIn(2)).toBe(0)

  await service.uploadCsvWithLocalJob(csv(10), 'global')
  server.hold = () => Promise.reject(new Error('offline'))
  expect(await pollsIn(2)).toBe(2)
  server.hold = () => undefined
  expect([await pollsIn(4), onImported.mock.calls.length]).toEqual([1, 1])

  await service.uploadCsvWithLocalJob(csv(10_000), 'global')
  expect(await pollsIn(1)).toBe(1)
  await service.cancelCsvJob(14)
  expect(await pollsIn(2)).toBe(0)

  await service.uploadCsvWithLocalJob(csv(10), 'global')
  await router.push('/contacts')
  expect(await pollsIn(2)).toBe(0)
})
