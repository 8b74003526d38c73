/** Limits shared by the window and the main process. Texts are measured in UTF-16 units. */
export const terminalLimits = {
  /** Per window. */
  maxTabs: 12,
  cols: { min: 2, max: 500 },
  rows: { min: 1, max: 300 },
  largestWrite: 131_072,
  /** Output that the window hasn't drawn yet. */
  pauseAt: 262_144,
  resumeBelow: 131_072,
} as const
