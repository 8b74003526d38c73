/** Fixed colours, which read on a dark and on a light ground and go along into an exported page. */
const PALETTE = ['#f0a13a', '#5aa9e6', '#34b98a', '#b58af0', '#fb7185', '#4fc3c7', '#c9b24a', '#94a3b8']

export const paletteColor = (place: number): string => PALETTE[place % PALETTE.length]!
