/** What the screen looked like after a step of an engine, by `shotId`. Held by the running window only. */
export const screenshots = new Map<string, string>()

/** Five full turns, and 50 MB at the most. */
const MOST_SCREENSHOTS = 200

export function keepScreenshot(shotId: string, address: string): void {
  screenshots.set(shotId, address)
  if (screenshots.size > MOST_SCREENSHOTS) screenshots.delete([...screenshots.keys()][0]!)
}
