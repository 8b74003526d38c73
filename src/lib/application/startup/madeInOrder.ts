/**
 * A record whose entries are made one after the other. An entry that is read before it is made, or whose making has
 * failed, throws and says which one it is: nobody works on with `undefined`.
 */
export function madeInOrder<Entries extends object>(names: readonly (keyof Entries & string)[]) {
  const entries = {} as Entries

  function define(name: keyof Entries, get: () => unknown): void {
    Object.defineProperty(entries, name, { get, configurable: true })
  }

  function refuse(name: keyof Entries & string, why: string, cause?: unknown): void {
    define(name, () => {
      throw new Error(`The area "${name}" ${why}.`, { cause })
    })
  }

  for (const name of names) refuse(name, 'is read before it is made')

  return {
    entries,
    /** Passes on what `make` throws. */
    make(name: keyof Entries & string, make: () => unknown): void {
      try {
        const entry = make()
        define(name, () => entry)
      } catch (error) {
        refuse(name, 'could not be made', error)
        throw error
      }
    },
  }
}
