// What a journey expects to hear at people's phones, and to find there when their calls are over.
import { expect } from 'vitest'
import { NOTHING_LEFT, type Phone } from '#e2e/calls/phone.ts'

export const soon = <Value>(look: () => Value) => expect.poll(look)

export const hear = (...phones: Phone[]) =>
  Promise.all(phones.map((phone) => soon(() => phone.hears()).toBe(true)))

export const hearNothing = (...phones: Phone[]) =>
  Promise.all(phones.map((phone) => soon(() => phone.hears()).toBe(false)))

export async function areAtRest(...phones: Phone[]): Promise<void> {
  for (const phone of phones) {
    await soon(() => phone.page.locator('.call-card, .active-call, .call-pane').count()).toBe(0)
    await soon(() => phone.leftovers()).toEqual(NOTHING_LEFT)
    expect(phone.errors).toEqual([])
  }
}
