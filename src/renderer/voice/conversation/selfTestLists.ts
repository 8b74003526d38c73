/** A self-test puts these lists on the window; without them nothing is recorded. */
export function recordForSelfTest(
  name: '__TARQUEN_VOICE_SMOKE_EVENTS' | '__TARQUEN_VOICE_SMOKE_CALLS',
  entry: () => object,
): void {
  const list = Reflect.get(globalThis, name)
  if (Array.isArray(list)) list.push(entry())
}
