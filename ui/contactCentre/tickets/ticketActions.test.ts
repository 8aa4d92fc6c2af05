// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { ApiError, OmniSdkErrorCode, SDKError } from '#ui/contactCentre/engine/client/errors.ts'
import { ask } from '#ui/contactCentre/engine/client/service.ts'
import { pickTicket, wasAskedFor } from '#ui/contactCentre/tickets/ticketActions.ts'
import { OmniServerError } from '#ui/contactCentre/omni.wire.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts')

test.each<[string, Error, number]>([
  ['a colleague was quicker', new ApiError(OmniServerError.TICKET_ALREADY_ASSIGNED), 0],
  ['the service is away', new SDKError(OmniSdkErrorCode.NOT_CONNECTED), 1],
])(
  'a conversation that comes later by itself takes no focus, though the user wanted it when %s',
  async (_, error, notices) => {
    const tell = vi.spyOn(toast, 'error').mockClear().mockReturnValue('')
    vi.mocked(ask).mockRejectedValueOnce(error)
    pickTicket({ id: 'a', kind: 'messaging' })
    await new Promise((done) => setTimeout(done))
    expect(wasAskedFor({ id: 'a' })).toBe(false)
    expect(tell).toHaveBeenCalledTimes(notices)
  },
)
