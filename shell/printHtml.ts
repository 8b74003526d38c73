import type { PrintToPDFOptions } from './printToPdf'

/**
 * Prints an HTML text. Electron has no such function, but a hidden window would show in the dock, and scripts could run
 * in it.
 */
export async function printHtmlToPDF(html: string, options: PrintToPDFOptions): Promise<Buffer> {
  return (await import('./printToPdf')).printFile('page.html', html, options)
}
