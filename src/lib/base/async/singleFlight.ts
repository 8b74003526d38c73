/** Callers that ask while the work is under way share its outcome. Nothing is kept once it has ended. */

/** A caller that joins has its arguments ignored. */
export function singleFlight<Args extends unknown[], Value>(work: (...args: Args) => Promise<Value>) {
  const share = createSingleFlights<Value>()
  return (...args: Args): Promise<Value> => share('', () => work(...args))
}

/** One flight for each key. */
export function createSingleFlights<Value, Key = string>(underWay = new Map<Key, Promise<Value>>()) {
  return (key: Key, work: () => Promise<Value>): Promise<Value> => {
    const flight = underWay.get(key) ?? work().finally(() => underWay.delete(key))
    underWay.set(key, flight)
    return flight
  }
}

/**
 * For reading what may change at any time: a flight under way may have missed the change, so all who ask meanwhile
 * share the one after it.
 */
export function createFreshFlights<Value, Key = string>() {
  const underWay = new Map<Key, Promise<Value>>()
  const share = createSingleFlights<Value, Key>(underWay)

  return async (key: Key, work: () => Promise<Value>): Promise<Value> => {
    // Earlier callers get its failure.
    await underWay.get(key)?.catch(() => {})
    return share(key, work)
  }
}
