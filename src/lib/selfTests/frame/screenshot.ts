/** For self-tests that judge a screen: the window's size, its screenshot, and the receipt for that. */
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Size } from '../../../../shell'
import { messageOf } from '../../base/errors'
import { writeJsonAtomic } from '../../base/files/strictJson'
import { isoFileStamp } from '../../base/text/timeTexts'
import { runsFolder } from '../../projects/runsFolder'
import type { Result, SelfTestRun } from './driver'
import { poll } from './poll'

const RESIZE_PATIENCE_MS = 2000
const WINDOW_BORDERS_PX = 20
const SAMPLES = 12_000

/** Waits until the page has adapted, as its boxes are measured next. */
export async function sizeWindow({ window }: SelfTestRun, width: number, height: number): Promise<void> {
  window.setSize(width, height)
  window.center()
  const hasFollowed = () => Math.abs(width - window.getContentSize()[0]) <= WINDOW_BORDERS_PX
  await poll(hasFollowed, { everyMs: 25, withinMs: RESIZE_PATIENCE_MS })
}

/** The paths of a run's receipt and screenshot: `<self-test>-smoke-<time>.json` and `.png`. */
export function runFiles({ appPath, label }: SelfTestRun, stamp = isoFileStamp()) {
  const folder = runsFolder(appPath)
  const base = join(folder, `${label}-${stamp}`)
  return { folder, stamp, receiptPath: `${base}.json`, screenshotPath: `${base}.png` }
}

export type Screenshot =
  { ok: true; path: string; metrics: ImageMetrics } | { ok: false; path: string; error: string }

export async function captureWindow({ window }: SelfTestRun, path: string): Promise<Screenshot> {
  try {
    await mkdir(dirname(path), { recursive: true })
    const image = await window.webContents.capturePage()
    const [png, size, pixels] = await Promise.all([image.toPNG(), image.getSize(), image.toBitmap()])
    await writeFile(path, png)
    return { ok: true, path, metrics: measureCapturedImage({ ...size, pixels }) }
  } catch (error) {
    return { ok: false, path, error: messageOf(error) }
  }
}

export const isNonBlank = (screenshot: Screenshot): boolean => screenshot.ok && screenshot.metrics.nonBlank

/** Returns the record as written, so that the output matches it. If writing fails, so does the run. */
export async function writeReceipt(run: SelfTestRun, path: string, result: Result): Promise<Result> {
  const receipt = { elapsedMs: Date.now() - run.startedAt, ...result }
  return writeJsonAtomic(path, receipt).then(
    () => receipt,
    error => ({ ...receipt, ok: false, error: messageOf(error) }),
  )
}

export type ImageMetrics = ReturnType<typeof measureCapturedImage>

/** Whether a picture shows anything. Expects four bytes per pixel, with alpha last. */
export function measureCapturedImage({ width, height, pixels }: Size & { pixels: Uint8Array }) {
  const stride = Math.max(4, Math.floor(pixels.length / SAMPLES / 4) * 4)
  let [samples, total, darkest, lightest] = [0, 0, 255, 0]
  for (let at = 0; at + 3 < pixels.length; at += stride) {
    if (pixels[at + 3]! < 10) continue
    const luminance = (pixels[at]! + pixels[at + 1]! + pixels[at + 2]!) / 3
    samples++
    total += luminance
    darkest = Math.min(darkest, luminance)
    lightest = Math.max(lightest, luminance)
  }
  const rounded = (value: number) => (samples ? Math.round(value * 10) / 10 : 0)
  const [avgLum, range] = [rounded(total / samples), rounded(lightest - darkest)]
  const nonBlank = width >= 900 && height >= 600 && samples > 100 && (avgLum > 8 || range > 12)
  return { width, height, samples, avgLum, range, nonBlank }
}
