const STATUS_WORDS = new Map([
  ['awake', 'running'],
  ['warming_up', 'starting'],
  ['sleeping', 'off'],
  ['not_provisioned', 'not set up'],
  ['', 'unknown'],
])

/** The word that a window shows for the state of a cloud computer. Words that aren't known stay. */
export function normalizeComputerStatus(backendWord: unknown): string {
  const word = String(backendWord ?? '').toLowerCase()
  return STATUS_WORDS.get(word) ?? word
}

export const computerReady = (status: unknown) =>
  ['running', 'starting'].includes(normalizeComputerStatus(status))
