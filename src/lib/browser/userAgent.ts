const OWN_TOKEN = /^(nuvro|tarquen|project-tarquen).*\//i

/** Some sites turn away a browser that names the application around it. The shell adds no name of its own. */
export const plainChromeUserAgent = (userAgent: string): string =>
  userAgent
    .split(' ')
    .filter(token => !OWN_TOKEN.test(token))
    .join(' ')
