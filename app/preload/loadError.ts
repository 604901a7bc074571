import type { Korvane } from '#preload/bridge'

/** Covers a page that could not be loaded. Lies in a shadow tree, so that the page's own styles do not reach it. */
export function createLoadError(reload: () => Promise<unknown>): Korvane['errMash'] {
  let cover: HTMLElement | undefined

  const retry = async () => {
    const isReloading = await reload().catch(() => false)
    if (!isReloading) location.reload()
  }

  return {
    show({ errorCode, errorDescription, title = '页面加载失败', again = '重新加载' }) {
      cover?.remove()
      cover = document.createElement('div')
      cover.style.cssText = 'position:fixed;inset:0;z-index:2147483647'
      const root = cover.attachShadow({ mode: 'closed' })
      const style = document.createElement('style')
      style.textContent = `
        main { height: 100%; display: flex; flex-direction: column; align-items: center; justify-content: center;
          gap: 8px; font: 14px/1.6 system-ui, sans-serif; color: CanvasText; background: Canvas; color-scheme: light dark; }
        small { opacity: .6; }
        button { border: 0; padding: 4px 8px; font: inherit; color: LinkText; background: none; cursor: pointer; }
        button:hover { text-decoration: underline; }`
      const main = document.createElement('main')
      const text = document.createElement('div')
      text.textContent = title
      const reason = document.createElement('small')
      reason.textContent = `${errorDescription} (${errorCode})`
      const button = document.createElement('button')
      button.textContent = again
      button.onclick = () => void retry()
      main.append(text, reason, button)
      root.append(style, main)
      document.documentElement.append(cover)
    },
    hide() {
      cover?.remove()
      cover = undefined
    },
  }
}
