/** The time of day, as the person's system writes it. */
export const clockTime = (date = new Date()): string =>
  date.toLocaleTimeString(undefined, { hour: 'numeric', minute: '2-digit' })
