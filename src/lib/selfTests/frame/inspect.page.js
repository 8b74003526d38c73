/** @param {(...args: unknown[]) => Promise<unknown>} gather */
export const keepingStack =
  gather =>
  /** @param {unknown[]} args */
  (...args) =>
    gather(...args).then(
      facts => ({ ok: true, facts }),
      error => ({ ok: false, error: String(error?.message ?? error), stack: error?.stack }),
    )
