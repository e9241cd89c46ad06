type Player = { pause(): void }

let current: Player | undefined

/** Called when something starts to be heard: two at once can't be judged, so the one before pauses. */
export function takeTurn(player: Player): void {
  const before = current
  current = player
  if (before !== player) before?.pause()
}
