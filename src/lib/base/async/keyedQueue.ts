/**
 * Runs work one at a time for each key, in the order of the calls and never inside one. Each caller gets the outcome of
 * its own work; a failure doesn't stop the next. Work that waits for later work of its own key waits for ever.
 */
export function createKeyedQueue<Key = string>() {
  const lastOf = new Map<Key, Promise<void>>()

  return <Value>(key: Key, work: () => Value | Promise<Value>): Promise<Value> => {
    const outcome = (lastOf.get(key) ?? Promise.resolve()).then(() => work())
    const forget = () => {
      if (lastOf.get(key) === ended) lastOf.delete(key)
    }
    const ended = outcome.then(forget, forget)
    lastOf.set(key, ended)
    return outcome
  }
}
