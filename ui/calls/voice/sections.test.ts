// @vitest-environment happy-dom
// The sections that follow the PBX's changes while the user acts on them: parked calls and conferences.
import { phone } from '#ui/calls/engine/testing/phonePage.ts'
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { nextTick, type Component } from 'vue'
import { routeLocationKey } from 'vue-router'
import ConferencesTab from '#ui/calls/voice/conferences/ConferencesTab.vue'
import ParkedCallsTab from '#ui/calls/voice/parked/ParkedCallsTab.vue'
import { useModalsStore } from '#ui/state/modals.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { commit, store } from '#ui/state/store.ts'

enableAutoUnmount(afterEach)

const AddUserDialog = { template: `<button class="invite" @click="$emit('add-user', ['103'])" />` }
const show = (section: Component) =>
  mount(section, {
    global: { provide: { [routeLocationKey]: {} }, stubs: { AddUserDialog, BaseTabButton: true } },
  })

function park(...uids: string[]) {
  const parties = { parker_num: '102', parker_name: '', parkee_num: '555', parkee_name: '' }
  commit(
    'callmanager/LOAD_PARKED_CALLS',
    uids.map((uid, at) => ({ uid, slot: 701 + at, ...parties })),
  )
  return nextTick()
}

test('the warning outlasts a new parked call, but neither its own call nor the view', async () => {
  const modals = useModalsStore()
  await park('a')
  const section = show(ParkedCallsTab)
  await section.get('.call-button').trigger('click')
  await park('a', 'b')
  expect(modals.showTakeCallDialog).toBe(true)
  await park('c', 'b')
  expect(modals.showTakeCallDialog).toBe(false)
  await section.get('.call-button').trigger('click')
  section.unmount()
  expect(modals.showTakeCallDialog).toBe(false)
})

const loadRooms = (...names: string[]) =>
  commit(
    'conferencing/LOAD_CONFERENCES',
    names.map((name, at) => ({ name, number: `80${at}` })),
  )

test('rooms are listed by name, and the selected one is found again in a new list until it is gone', async () => {
  loadRooms('Gamma', 'beta', 'Alpha')
  const section = show(ConferencesTab)
  const rows = section.findAll('.row-name')
  expect(rows.map((row) => row.text())).toEqual(['New instant conference', 'Alpha', 'beta', 'Gamma'])
  await rows[2]?.trigger('click')
  loadRooms('Gamma', 'Renamed')
  await nextTick()
  expect(store.state.conferencing.selectedConference?.name).toBe('Renamed')
  loadRooms('Gamma')
  await nextTick()
  expect(store.state.conferencing.selectedConference).toBeNull()
})

test("people for an idle room aren't added to an ordinary call", async () => {
  const added = vi.fn()
  onTestFinished(emitter.on('add-into-call', added))
  loadRooms('Alpha')
  phone.speak('a')
  const section = show(ConferencesTab)
  await section.findAll('.row-name')[1]?.trigger('click')
  await section.get('.invite').trigger('click')
  expect(added).not.toHaveBeenCalled()
})
