/** The main process has no handler for the request yet: its area isn't part of this version. */
export const isNotServed = (error: unknown): boolean =>
  error instanceof Error && error.message.includes("isn't available in this version of Nuvro")
