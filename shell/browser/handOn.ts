/**
 * Passes links on to the person's own browser. A Mac knows a browser by its name alone. While ours runs, a link from
 * another program or a click on that browser's icon may reach ours instead of the person's. Ours has closed that page;
 * it opens where it belongs.
 */
import { spawn } from 'node:child_process'
import { type Command, macOpen } from '../command'
import { HOST_ORIGIN } from './hostApp'

/** True for a page of the internet, or a file that was opened with a double click. */
const isLink = (url: string) => /^(https?|file):/i.test(url)

/**
 * Whether a page that opened in our browser was meant for the person's own. The application's icon opens the host app.
 * Where there is no host app, the browser's icon stands for the application.
 */
export const isForPerson = (url: string, isHosting: boolean): boolean =>
  isLink(url) || (isHosting && !url.startsWith(HOST_ORIGIN))

/**
 * Returns the command that opens links in the person's own browser. Started without a profile, the program hands over
 * to the running browser, or becomes it. Then the system has to start it: as our child it could use the camera only
 * where the terminal may.
 */
export function personsBrowser(program: string, ...links: string[]): Command {
  const application = /^.+?\.app(?=\/)/.exec(program)?.[0]
  if (!application) return { program, args: links }
  return macOpen('-n', '-a', application, '--args', ...links)
}

export function handOn(browser: string, url: string): void {
  const { program, args, env } = personsBrowser(browser, ...(isLink(url) ? [url] : []))
  spawn(program, args, { detached: true, stdio: 'ignore', env: { ...process.env, ...env } })
    .on('error', () => {})
    .unref()
}
