import type { Children } from '../children'

const SEARCH = ['--flat-playlist', '--no-warnings', '--print', '%(id)s|%(title)s|%(duration)s']

/** The first result; for a lesson, the shortest of one to fifteen minutes. */
export async function findVideo({ runCapture }: Children, query: string, kind: 'play' | 'lesson') {
  const words = kind === 'lesson' ? `${query} short explained lesson` : query
  const printed = await runCapture('yt-dlp', [...SEARCH, `ytsearch3:${words}`], { timeoutMs: 35_000 })
  // Titles may hold a "|" themselves.
  const videos = [...printed.matchAll(/^([\w-]{11})\|(.*)\|(.*)$/gm)].map(([, id, title, duration]) => ({
    id: id!,
    title: title!.trim(),
    duration: Number(duration) || 0,
  }))
  const lessons = videos.filter(({ duration }) => kind === 'lesson' && duration >= 60 && duration <= 900)
  const video = lessons.sort((one, other) => one.duration - other.duration)[0] ?? videos[0]
  if (!video) throw new Error('no YouTube result')
  return video
}
