/**
 * Pictures that the browser measures, scales and encodes. That happens in another process, so these functions return
 * promises.
 */
import { evaluate } from './evaluate'
import type { Size } from './geometry'
import { runningEngine } from './startEngine'

/** If only one side is given, the picture keeps its proportions. */
export interface ResizeOptions extends Partial<Size> {
  quality?: 'good' | 'better' | 'best'
}

export class NativeImage {
  readonly #bytes: Buffer
  readonly #resizes: ResizeOptions[]

  constructor(bytes: Buffer, resizes: ResizeOptions[] = []) {
    this.#bytes = bytes
    this.#resizes = resizes
  }

  resize(options: ResizeOptions): NativeImage {
    return new NativeImage(this.#bytes, [...this.#resizes, options])
  }

  /** Returns 0 by 0 if the bytes are no picture. */
  async getSize(): Promise<Size> {
    return (await this.#use(
      'picture => ({ width: picture?.width ?? 0, height: picture?.height ?? 0 })',
    )) as Size
  }

  /**
   * Returns four bytes for each pixel, the alpha byte last. Like the two methods below, it fails if the bytes are no
   * picture.
   */
  async toBitmap(): Promise<Buffer> {
    return Buffer.from((await this.#use(pixelsOf)) as string, 'base64')
  }
  toPNG(): Promise<Buffer> {
    return this.#encode({ type: 'image/png' })
  }
  /** `quality` is from 0 to 100. */
  toJPEG(quality: number): Promise<Buffer> {
    return this.#encode({ type: 'image/jpeg', quality: quality / 100 })
  }

  async #encode(format: object): Promise<Buffer> {
    const encoded = await this.#use(`picture => (${encode})(picture, ${JSON.stringify(format)})`)
    return Buffer.from(encoded as string, 'base64')
  }

  async #use(work: string): Promise<unknown> {
    const engine = await runningEngine()
    const picture = `(${decode})('${this.#bytes.toString('base64')}', ${JSON.stringify(this.#resizes)})`
    return evaluate(await engine.hiddenPage(), `${picture}.then(${work})`)
  }
}

export const nativeImage = {
  /** Takes any format that the browser can show, except vector graphics. */
  createFromBuffer: (bytes: Buffer): NativeImage => new NativeImage(bytes),
}

// The scripts below run in a page.

const decode = `async (base64, resizes) => {
  const text = atob(base64)
  const bytes = new Uint8Array(text.length)
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at)
  let picture = await createImageBitmap(new Blob([bytes])).catch(() => undefined)
  for (const { width, height, quality } of resizes)
    picture &&= await createImageBitmap(picture, {
      resizeWidth: width,
      resizeHeight: height,
      resizeQuality: quality === 'good' ? 'medium' : 'high',
    })
  return picture
}`

const draw = `picture => {
  if (!picture) throw new Error('These bytes are no picture.')
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: picture.width, height: picture.height })
  canvas.getContext('2d').drawImage(picture, 0, 0)
  return canvas
}`

// Other ways to encode a picture wait for an idle moment between frames, but this page never paints any.
const encode = `(picture, format) => (${draw})(picture).toDataURL(format.type, format.quality).split(',')[1]`

const pixelsOf = `picture => {
  const { data } = (${draw})(picture).getContext('2d').getImageData(0, 0, picture.width, picture.height)
  let text = ''
  for (let at = 0; at < data.length; at += 8192) text += String.fromCharCode.apply(null, data.subarray(at, at + 8192))
  return btoa(text)
}`
