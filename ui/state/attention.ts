// Requests for attention: those that colleagues have sent, and the one that the user is about to send.
import { defineStore } from 'pinia'

interface AttentionState {
  /** Extensions, oldest first. */
  receivedAttentionRequests: string[]
  /** Who has sent the newest request. */
  receivedAttentionRequestExtension: string | null
  /** Empty for none. */
  extensionToBeAskedForAttention: string
}

export const useAttentionStore = defineStore('attention', {
  ends: 'user',
  state: (): AttentionState => ({
    receivedAttentionRequests: [],
    receivedAttentionRequestExtension: null,
    extensionToBeAskedForAttention: '',
  }),
  actions: {
    setReceivedAttentionRequestExtension(from: string | null) {
      this.receivedAttentionRequestExtension = from
      if (from !== null) this.receivedAttentionRequests.push(from)
    },
    removeFromReceivedAttentionRequests(from: string) {
      this.receivedAttentionRequests = this.receivedAttentionRequests.filter((other) => other !== from)
    },
    setExtensionToBeAskedForAttention(extension: string) {
      this.extensionToBeAskedForAttention = extension
    },
    resetExtensionToBeAskedForAttention() {
      this.extensionToBeAskedForAttention = ''
    },
  },
})
