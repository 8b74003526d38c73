export function parseColor(color: string) {
  const [, red, green, blue] = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color) ?? []
  if (!red || !green || !blue) throw new TypeError(`"${color}" is no colour of the form "#rrggbb".`)
  return { r: Number.parseInt(red, 16), g: Number.parseInt(green, 16), b: Number.parseInt(blue, 16) }
}
