// Why a request to the contact-centre service came to nothing: it was refused, or got no answer.
import { OmniServerError } from '#ui/contactCentre/omni.wire.ts'

const refusals: Readonly<Partial<Record<number, string>>> = {
  [OmniServerError.UNKNOWN_REQUEST]: 'Unknown request type',
  [OmniServerError.INVALID_REQUEST_DATA]: 'Invalid request data',
  [OmniServerError.ALREADY_AUTHENTICATED]: 'User is already authenticated',
  [OmniServerError.AUTH_FAILED]: 'Authentication failed',
  [OmniServerError.UNAUTHORIZED]: 'Unauthorized access',
  [OmniServerError.NOT_IMPLEMENTED]: 'Feature not implemented',
  [OmniServerError.AGENT_NOT_FOUND]: 'Agent not found',
  [OmniServerError.USER_NOT_FOUND]: 'User not found',
  [OmniServerError.ACTIVE_CHAT_ALREADY_FOUND]: 'An active chat already exists',
  [OmniServerError.PERMISSION_DENIED]: 'Permission denied',
  [OmniServerError.INTERNAL_ERROR]: 'Internal server error',
  [OmniServerError.CHAT_ROOM_NOT_FOUND]: 'Chat room not found',
  [OmniServerError.INVALID_TICKET_ID]: 'Invalid ticket ID',
  [OmniServerError.TICKET_ALREADY_ASSIGNED]: 'Ticket is already assigned',
  [OmniServerError.DOMAIN_CANNOT_BE_EMPTY]: 'Domain field cannot be empty',
  [OmniServerError.INVALID_QUEUE_ID]: 'Invalid queue ID',
  [OmniServerError.DATABASE_ERROR]: 'Database error occurred',
  [OmniServerError.CANNOT_SUPERVISE_TICKET]: 'Cannot supervise this ticket',
  [OmniServerError.USER_ALREADY_SUPERVISING_CHAT]: 'User is already supervising this chat',
  [OmniServerError.NOT_IN_PENDING_STATE]: 'The ticket is not in a pending state',
  [OmniServerError.CANNOT_SUPERVISE_UNASSIGNED_CHAT]: 'Cannot supervise an unassigned chat',
  [OmniServerError.NOT_IN_OPERATION_HOURS]: 'Action not allowed outside of operation hours',
  [OmniServerError.TICKET_STATUS_NOT_VALID]: 'Invalid ticket status',
  [OmniServerError.UNABLE_TO_DETERMINE_GEOLOCATION]: "Unable to determine user's geolocation",
  [OmniServerError.CONTACT_NOT_FOUND]: 'Contact not found',
  [OmniServerError.LINK_CONVERSATION_STEP_FAILED]: 'Failed to link conversation step',
  [OmniServerError.ACTION_NOT_ALLOWED_IN_SURVEY_MODE]: 'This action is not allowed in survey mode',
  [OmniServerError.EDIT_DESCRIPTION_NOT_ALLOWED]: 'Editing the description is not allowed',
  [OmniServerError.UNKNOWN_ERROR]: 'Unknown error occurred',
}

/** The service has refused the request. A code that we don't know has no text. */
export class ApiError extends Error {
  readonly code: number

  constructor(code: number = OmniServerError.UNKNOWN_ERROR) {
    super(refusals[code] ?? '')
    this.name = 'ApiError'
    this.code = code
  }
}

export const OmniSdkErrorCode = { NOT_CONNECTED: 8, TIMEOUT: 10 } as const
export type OmniSdkErrorCode = (typeof OmniSdkErrorCode)[keyof typeof OmniSdkErrorCode]

const failures: Readonly<Record<OmniSdkErrorCode, string>> = {
  [OmniSdkErrorCode.NOT_CONNECTED]: 'WebSocket not connected',
  [OmniSdkErrorCode.TIMEOUT]: 'Request timed out',
}

/** The request got no answer, so nobody knows whether the service has done what was asked. */
export class SDKError extends Error {
  readonly code: OmniSdkErrorCode

  constructor(code: OmniSdkErrorCode) {
    super(failures[code])
    this.name = 'SDKError'
    this.code = code
  }
}
