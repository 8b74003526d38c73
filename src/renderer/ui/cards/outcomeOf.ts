/** What a callback came to. `none`: it gave no answer, so nobody knows. Cards never throw at their parents. */
export async function outcomeOf(call: () => unknown): Promise<'worked' | 'failed' | 'none'> {
  try {
    const answer = call()
    if (answer === undefined) return 'none'
    return (await answer) === false ? 'failed' : 'worked'
  } catch {
    return 'failed'
  }
}
