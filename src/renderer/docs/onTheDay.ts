const day = new Intl.DateTimeFormat(undefined, { weekday: 'long', day: 'numeric', month: 'long' })

/** "on Sunday, 27 December", or nothing where the time isn't known. */
export const onTheDay = (time: string | undefined): string => {
  const at = new Date(time ?? '')
  return Number.isNaN(at.getTime()) ? '' : ` on ${day.format(at)}`
}
