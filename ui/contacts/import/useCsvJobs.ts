// Keeps the list of imports current: fetches it, and asks after those that run until none does.
import { useIntervalFn } from '@vueuse/core'
import { computed, watch } from 'vue'
import { useExternalContactsStore } from '#ui/contacts/engine/externalContacts.ts'
import { isRunning } from '#ui/contacts/import/jobProgress.ts'
import { APIServiceLogger } from '#ui/foundation/log/apiLogger.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'
import { store } from '#ui/state/store.ts'

export const CSV_JOBS_POLLING_INTERVAL_MS = 5000

/** @param onJobEnded called when an import has ended: the book may have other contacts now */
export function useCsvJobs(onJobEnded: () => void) {
  const service = useService(contactServiceKey)
  const book = useExternalContactsStore()
  const jobsInProgressIds = computed(() => book.remoteCsvJobsList.filter(isRunning).map(({ id }) => id))
  const logged = (text: string) => (error: unknown) => APIServiceLogger.error(text, error)

  async function fetchCsvJobs(): Promise<void> {
    book.setLoadingCsvJobs(true)
    book.setCsvJobsError(false)
    try {
      await service.fetchAllCsvJobs()
    } catch (error) {
      book.setCsvJobsError(true)
      APIServiceLogger.error('Failed to load CSV jobs:', error)
    }
    book.setLoadingCsvJobs(false)
  }

  function handleLoadMoreCsvJobs(): void {
    const before = book.remoteCsvJobsList.at(-1)?.finishedAt
    if (before) service.fetchAllCsvJobs(before).catch(logged('Failed to load more CSV jobs:'))
  }

  function fetchCsvJobsStatus(): void {
    service.fetchCsvJobsByIds(jobsInProgressIds.value).catch(logged('Failed to load CSV job status:'))
  }

  const shouldFetchCsvJobs = () => store.getters.APIServicesReady && book.hasCsvPermissions
  if (shouldFetchCsvJobs()) void fetchCsvJobs()
  else watch(shouldFetchCsvJobs, fetchCsvJobs, { once: true })

  const poll = useIntervalFn(fetchCsvJobsStatus, CSV_JOBS_POLLING_INTERVAL_MS, { immediate: false })
  watch(
    () => jobsInProgressIds.value.length > 0,
    (hasJobsInProgress) => (hasJobsInProgress ? poll.resume() : poll.pause()),
    { immediate: true },
  )
  watch(jobsInProgressIds, (ids, before) => {
    if (before.some((id) => !ids.includes(id))) onJobEnded()
  })

  return { fetchCsvJobs, handleLoadMoreCsvJobs }
}
