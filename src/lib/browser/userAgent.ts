const OWN_TOKEN = /^(nuvro|tarquen|project-tarquen).*\//i

/** Some sites reject a browser whose user agent names our application. The shell's own name isn't in it. */
export const plainChromeUserAgent = (userAgent: string): string =>
  userAgent
    .split(' ')
    .filter(token => !OWN_TOKEN.test(token))
    .join(' ')
