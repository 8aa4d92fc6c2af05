// The headsets that the user can choose from. Of several Poly devices only the one works that is primary in the
// vendor's own software, so the choice follows that.
import { useIntervalFn } from '@vueuse/core'
import { computed, ref } from 'vue'
import { POLY } from '#ui/calls/engine/headset/headsetCalls.ts'
import { HeadsetConnectionStatus, headsetIntegration } from '#ui/calls/engine/headset/headsetIntegration.ts'
import { logger } from '#ui/foundation/logger.ts'
import type { HeadsetDevice } from '#ui/state/media.ts'
import { dispatch, store } from '#ui/state/store.ts'

const POLLING_TIME = 5000

/** Any telephony headset, and whatever Poly, Jabra, EPOS and Yealink make. */
const filters = [
  { usagePage: 0x000b, usage: 0x0005 },
  ...[0x047f, 0x0b0e, 0x1395, 0x6993].map((vendorId) => ({ vendorId })),
]

export function useHeadsetChoice() {
  const { hid } = navigator as {
    hid?: { requestDevice(options: { filters: object[] }): Promise<HeadsetDevice[]> }
  }
  /** The name of the primary Poly device; empty while none is known. */
  const primary = ref('')

  /** One headset is several devices of one name. */
  const names = computed(() => [
    ...new Set(store.state.media.headsetDeviceList.map(({ productName }) => productName)),
  ])
  const options = computed(() =>
    names.value.map((name) => ({
      value: name,
      label: name,
      disabled: !!primary.value && POLY.test(name) && name.toLowerCase() !== primary.value.toLowerCase(),
    })),
  )
  const isHeldToPrimary = computed(
    () => !!primary.value && names.value.filter((name) => POLY.test(name)).length > 1,
  )

  function choose(name: string): void {
    if (!name) return
    void dispatch('preferences/setHeadsetDevice', name)
  }

  /** The browser opens its chooser only straight from a click. */
  async function selectHeadset(): Promise<void> {
    try {
      const [picked] = (await hid?.requestDevice({ filters })) ?? []
      if (!picked) return
      choose(picked.productName)
      await dispatch('media/setHeadsetDeviceList')
    } catch (error) {
      logger.media.warn('The headsets cannot be listed', { error })
    }
  }

  function handlePlantronicsPrimaryDevice(): void {
    const { headsetConnectionStatus, headsetDevice } = store.state.preferences.audio
    if (headsetConnectionStatus !== HeadsetConnectionStatus.RUNNING || !POLY.test(headsetDevice)) return
    const name = headsetIntegration.activeProductName
    if (!name || name === primary.value) return
    primary.value = POLY.test(name) ? name : ''
    if (primary.value && name !== headsetDevice && names.value.includes(name)) choose(name)
  }
  useIntervalFn(handlePlantronicsPrimaryDevice, POLLING_TIME, { immediateCallback: true })

  return { isHidAvailable: !!hid, options, isHeldToPrimary, choose, selectHeadset }
}
