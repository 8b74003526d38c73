/**
 * The page with which every window begins: a title and a colour, both given in the address. As the page of the isolated
 * app it stays, and holds the window's pages as controlled frames. The main process calls `host` and gets its reports
 * through `tellShell`.
 */

/**
 * @typedef {HTMLElement & Record<string, any>} View
 * @typedef {{ x: number, y: number, width: number, height: number }} Rectangle
 */
{
  const shell = /** @type {any} */ (globalThis)
  /** @type {Map<string, View>} The first one is the window's own page. */
  const views = new Map()
  /** @type {Map<number, { allow(): void, deny(): void }>} */
  const requests = new Map()
  /**
   * Pop-ups that pages have opened and the main process hasn't decided about.
   * @type {Map<number, { attach(view: View): void, discard(): void }>}
   */
  const popUps = new Map()
  let lastPopUp = 0
  let lastRequest = 0
  let lastLayer = 0
  /** @type {{ view: View, from: Element | null } | undefined} */
  let lent

  /** @param {unknown[]} news */
  const tell = (...news) => shell.tellShell?.(JSON.stringify(news))
  /** @param {string} id */
  const viewOf = id => /** @type {View} */ (views.get(id))
  const focusOwnPage = () => views.values().next().value?.focus()

  const host = {
    /** @param {string} color */
    setBackground(color) {
      const root = document.documentElement
      root.style.background = color
      colourTitleBar()
    },

    /** @param {string} id @param {string} partition */
    open(id, partition) {
      addView(id, { partition, src: `about:blank#${id}` })
    },

    /**
     * Makes a pop-up a view in its opener's partition.
     * @param {string} id @param {string} partition @param {number} popUp
     */
    adopt(id, partition, popUp) {
      popUps.get(popUp)?.attach(addView(id, { partition }))
      popUps.delete(popUp)
    },

    /** @param {number} popUp */
    discard(popUp) {
      popUps.get(popUp)?.discard()
      popUps.delete(popUp)
    },

    /** @param {string} id */
    close(id) {
      host.hide(id)
      viewOf(id).remove()
      views.delete(id)
    },

    /** @param {string} id @param {Rectangle} bounds */
    place(id, { x, y, width, height }) {
      Object.assign(viewOf(id).style, {
        left: `${x}px`,
        top: `${y}px`,
        width: `${width}px`,
        height: `${height}px`,
      })
    },

    /** Shows a view on top of all others. The window's own page always stays below them. @param {string} id */
    show(id) {
      const view = viewOf(id)
      view.classList.add('shown')
      if (id !== views.keys().next().value) view.style.zIndex = String(++lastLayer)
      else if (document.activeElement === document.body) view.focus()
    },

    /** @param {string} id */
    hide(id) {
      viewOf(id).classList.remove('shown')
      if (document.activeElement === viewOf(id)) focusOwnPage()
    },

    /**
     * Focuses a view. This page isn't told of clicks in views, so it may wrongly take the view for focused already.
     * @param {string} id
     */
    focus(id) {
      const view = viewOf(id)
      if (document.activeElement === view) view.blur()
      view.focus()
    },

    /**
     * Focuses a view for a while, because keys go to the view that has the focus, not to the one they were sent to.
     * @param {string} id
     */
    lendFocus(id) {
      lent = { view: viewOf(id), from: document.activeElement }
      lent.view.focus()
    },
    /** @param {string} id */
    hasFocus: id => document.activeElement === viewOf(id),
    returnFocus() {
      const { view, from } = lent ?? {}
      lent = undefined
      if (document.activeElement === view && from instanceof HTMLElement) from.focus()
    },

    /** @param {string} id @param {string} method @param {unknown[]} args */
    call: (id, method, ...args) => viewOf(id)[method](...args),

    /** @param {number} request @param {boolean} granted */
    answer(request, granted) {
      requests.get(request)?.[granted ? 'allow' : 'deny']()
      requests.delete(request)
    },
  }

  /** @param {string} id @param {{ partition: string, src?: string }} attributes */
  function addView(id, attributes) {
    const view = /** @type {View} */ (document.createElement('controlledframe'))
    Object.assign(view, { className: 'view', ...attributes })
    follow(view, id)
    document.body.append(view)
    return view
  }

  /** @param {View} view @param {string} id */
  function follow(view, id) {
    views.set(id, view)
    /** @param {string} type @param {(event: any) => void} listener */
    const on = (type, listener) => view.addEventListener(type, listener)
    on('permissionrequest', event => {
      // Whether a download is allowed is decided later, when it begins.
      if (event.permission === 'download') return event.request.allow()
      event.preventDefault()
      requests.set(++lastRequest, event.request)
      tell(id, 'permission', lastRequest, event.permission, event.request.url ?? event.request.origin ?? '')
    })
    on('newwindow', event => {
      event.preventDefault()
      popUps.set(++lastPopUp, event.window)
      tell(id, 'pop-up', event.targetUrl, event.windowOpenDisposition === 'new_background_tab', lastPopUp)
    })
    on('close', () => tell(id, 'close'))
    // The browser reports the dialog to the main process, which answers it.
    on('dialog', event => event.preventDefault())
    on('audiostatechanged', event => tell(id, 'audible', event.audible))
    on('focus', () => {
      // The Tab key can also reach hidden views.
      if (!view.classList.contains('shown') && lent?.view !== view) focusOwnPage()
    })
  }

  function colourTitleBar() {
    const { backgroundColor } = getComputedStyle(document.documentElement)
    document.querySelector('[name=theme-color]')?.setAttribute('content', backgroundColor)
  }

  colourTitleBar()
  // The window's own page is added here, before the main process could ask for it. If it were part of the document's
  // markup, the browser would end as soon as several windows open together.
  const [id, partition, page] = new URLSearchParams(location.search).getAll('own')
  if (id && partition) addView(id, { partition, src: `${page}#${id}` })

  // Only the shell adds markup to this page: its questions and its menus.
  shell.trustedTypes.createPolicy('default', { createHTML: String })
  addEventListener('focus', () => tell('', 'focus', true))
  addEventListener('blur', () => tell('', 'focus', false))
  // When the person closes the window, this keeps it open until the main process has told the window's page.
  addEventListener('beforeunload', event => event.preventDefault())
  shell.host = host
}
