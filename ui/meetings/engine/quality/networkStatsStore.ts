// How well a meeting's sound, pictures and shared screens travel right now.
import { defineStore } from 'pinia'

/** The figures are texts with two decimals, or "--" where nothing is known. */
export interface QualityFigures {
  quality: string
  jitter: string
  latency: string
  packetLoss: string
}

export const emptyPacket: Readonly<QualityFigures> = {
  quality: '--',
  jitter: '--',
  latency: '--',
  packetLoss: '--',
}

const nothing = () => ({ sent: { ...emptyPacket }, received: { ...emptyPacket } })

export const useNetworkStatsStore = defineStore('networkStats', {
  ends: 'user',
  state: () => ({ audio: nothing(), video: nothing(), screen: nothing() }),
  actions: {
    update(
      medium: 'audio' | 'video' | 'screen',
      direction: 'sent' | 'received',
      figures: Readonly<QualityFigures>,
    ) {
      this[medium][direction] = { ...figures }
    },
  },
})
