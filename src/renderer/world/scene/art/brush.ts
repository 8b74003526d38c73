/** All artwork is painted in code, on bitmaps whose pixel is two world units wide. */
export const SCALE = 2

export type Brush = ReturnType<typeof brushFor>
export type Bitmap = HTMLCanvasElement

/** The remaining part of red, green and blue at dusk. */
const DUSK = [0.42, 0.48, 0.68]

export function paint(width: number, height: number, isDusk: boolean, draw: (brush: Brush) => void): Bitmap {
  const bitmap = Object.assign(document.createElement('canvas'), { width, height })
  draw(brushFor(bitmap.getContext('2d')!, isDusk))
  return bitmap
}

/** Takes daytime colours, as `#rrggbb` or `#rrggbbaa`. */
export function brushFor(context: CanvasRenderingContext2D, isDusk: boolean) {
  const shades = new Map<string, string>()
  function shade(colour: string): string {
    if (!isDusk) return colour
    if (!shades.has(colour)) {
      const parts = DUSK.map((left, at) =>
        Math.round(left * Number.parseInt(colour.slice(1 + 2 * at, 3 + 2 * at), 16)),
      )
      shades.set(
        colour,
        `#${parts.map(part => part.toString(16).padStart(2, '0')).join('')}${colour.slice(7)}`,
      )
    }
    return shades.get(colour)!
  }

  function light(colour: string, x: number, y: number, width = 1, height = 1): void {
    context.fillStyle = colour
    context.fillRect(Math.round(x), Math.round(y), width, height)
  }

  const box: typeof light = (colour, ...place) => light(shade(colour), ...place)

  function oval(colour: string, x: number, y: number, across: number, down: number, fill = box): void {
    for (let row = -Math.round(down); row < Math.round(down); row++) {
      const half = Math.round(across * Math.sqrt(1 - ((row + 0.5) / Math.round(down)) ** 2))
      fill(colour, x - half, y + row, 2 * half, 1)
    }
  }

  return {
    isDusk,
    box,
    oval,
    /** Like `box`, but for things that shine and so stay bright at dusk. */
    light,

    /** The shine of a lamp, which shows only at dusk. */
    glow(x: number, y: number, radius: number): void {
      if (isDusk)
        for (const part of [1, 0.86, 0.72, 0.58, 0.44, 0.3])
          oval('#ffc8640c', x, y, radius * part, radius * part * 0.7, light)
    },
  }
}
