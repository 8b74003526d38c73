// The screen of the stand-in Mac, as the computer-use helper reports it: Calculator in front on the left, Notes on the right.

export const calculator = {
  name: 'Calculator',
  bundle_id: 'com.apple.calculator',
  pid: 501,
  window_title: '',
}
export const notes = { name: 'Notes', bundle_id: 'com.apple.Notes', pid: 502, window_title: 'Shopping' }

const size = { width: 1512, height: 982 }
const display = {
  id: 1,
  index: 0,
  count: 1,
  bounds: { x: 0, y: 0, ...size },
  ...size,
  pixel_width: 3024,
  pixel_height: 1964,
}
const data =
  'iVBORw0KGgoAAAANSUhEUgAAAKAAAABoCAMAAABBqgvGAAAADFBMVEVGbqD18+4yMjbIyMz2CSRHAAAAaUlEQVR42u3WOwoAIAxEQT/3v7OtpZAEReYdYJlyW3+8Bvg9UJKknGa4ujVAQMAT4Ai3rxUcVUBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEDAZKAkSbrSAuGgQ3nc3hEIAAAAAElFTkSuQmCC'

/** @param {{ op: string, [field: string]: unknown }} request */
export function helperReply({ op, app: wanted, x = 0, y = 0, capture }) {
  if (op === 'resolve_app') {
    const app = [calculator, notes].find(({ name }) => name === wanted)
    return app
      ? { ok: true, app: { ...app, path: `/Applications/${app.name}.app` } }
      : { ok: false, error: 'app_not_found' }
  }
  const screen = { ok: true, display, frontmost: calculator, cursor: { x, y } }
  if (capture) return { ...screen, screenshot: { data, media_type: 'image/png', width: 1280, height: 831 } }
  return op === 'probe'
    ? { ...screen, secure_input: false, app_at: Number(x) < size.width / 2 ? calculator : notes }
    : { ok: true }
}
