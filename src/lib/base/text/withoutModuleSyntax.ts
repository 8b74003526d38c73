/** Lets the texts of several `.page.js` files run as one script. They share one scope then, so no import may rename. */
export const withoutModuleSyntax = (source: string): string =>
  source.replace(/^import [^']*'.*$|^export /gm, '')
