import { localDateFormat } from '../../lib/base/text/localFormat'

const day = localDateFormat({ weekday: 'long', day: 'numeric', month: 'long' })

/** "on Sunday, 27 December", or nothing where the time isn't known. */
export const onTheDay = (time: string | undefined): string => {
  const named = day(new Date(time ?? ''))
  return named && ` on ${named}`
}
