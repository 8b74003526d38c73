/** Fixed colours, readable on dark and light backgrounds, also in exported pages. */
const PALETTE = ['#f0a13a', '#5aa9e6', '#34b98a', '#b58af0', '#fb7185', '#4fc3c7', '#c9b24a', '#94a3b8']

export const paletteColor = (index: number): string => PALETTE[index % PALETTE.length]!
