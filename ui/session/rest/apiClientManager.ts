// Holds the one REST client that all services of the page share, so that a sign-in counts for all of them.
import { ApiClient, type ErrorHook, type RequestHook, type SuccessHook } from '#ui/session/rest/apiClient.ts'

export class ApiClientManager {
  static #instance: ApiClientManager | undefined
  #client: ApiClient | undefined

  static getInstance(): ApiClientManager {
    return (ApiClientManager.#instance ??= new ApiClientManager())
  }

  /** Undefined until the first `createClient`. */
  get apiClient(): ApiClient | undefined {
    return this.#client
  }

  /** Puts a new client in place of the old one. Whoever still holds the old one goes on with that. */
  createClient(onSuccess: SuccessHook, onError: ErrorHook, onRequest: RequestHook): void {
    this.#client = new ApiClient()
    this.setResponseInterceptors(onSuccess, onError)
    this.setRequestInterceptor(onRequest)
  }

  setResponseInterceptors(onSuccess: SuccessHook, onError: ErrorHook): void {
    this.#client?.addResponseHooks(onSuccess, onError)
  }

  setRequestInterceptor(onRequest: RequestHook): void {
    this.#client?.addRequestHook(onRequest)
  }
}
