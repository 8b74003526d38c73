/** For work whose failure must not stop what follows it. */
export async function ignoreFailure(work: () => unknown): Promise<void> {
  try {
    await work()
  } catch {
    // The caller goes on either way.
  }
}

export const succeeds = (work: Promise<unknown>): Promise<boolean> =>
  work.then(
    () => true,
    () => false,
  )
