/**
 * A Mac knows a browser by its name alone. While ours runs, a link from another program or a click on that browser's icon
 * may reach ours instead of the person's own. The page was closed, and opens where it belongs.
 */
import { spawn } from 'node:child_process'
import { HOST_ORIGIN } from './hostApp'

/** A page of the internet, or a file that was opened with a double click. */
const isLink = (url: string) => /^(https?|file):/i.test(url)

/** The application's icon opens the host app. Where there is none, the browser's icon stands for the application. */
export const isForPerson = (url: string, isHosting: boolean): boolean =>
  isLink(url) || (isHosting && !url.startsWith(HOST_ORIGIN))

/** Without a profile named, the program hands over to the person's running browser, or becomes it. */
export function handOn(program: string, url: string): void {
  spawn(program, isLink(url) ? [url] : [], { detached: true, stdio: 'ignore' })
    .on('error', () => {})
    .unref()
}
