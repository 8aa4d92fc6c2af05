// Chance that a number decides, so that a run can be played again.

export interface Dice {
  chance(share: number): boolean
  pick<Item>(items: readonly Item[]): Item | undefined
}

/** Numbers that are close give dice that have nothing in common. */
export function dice(seed: number): Dice & { next: () => number } {
  let state = seed
  const next = () => {
    state = (state + 0x9e_37_79_b9) | 0
    let mixed = Math.imul(state ^ (state >>> 16), 0x85_eb_ca_6b)
    mixed = Math.imul(mixed ^ (mixed >>> 13), 0xc2_b2_ae_35)
    return ((mixed ^ (mixed >>> 16)) >>> 0) / 2 ** 32
  }
  return {
    next,
    chance: (share) => next() < share,
    pick: (items) => items[Math.floor(next() * items.length)],
  }
}
