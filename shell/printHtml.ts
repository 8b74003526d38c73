import type { PrintToPDFOptions } from './printToPdf'

/** Ours alone: a hidden window would show in the dock, and no script could be kept from running in it. */
export async function printHtmlToPDF(html: string, options: PrintToPDFOptions): Promise<Buffer> {
  return (await import('./printToPdf')).printFile('page.html', html, options)
}
