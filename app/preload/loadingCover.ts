import { LoadingMode } from '#constant/browserKinds'
import type { PageRuntime } from '#constant/pageRuntime'

const patience = 5000

/** The page's own tables are not there yet. It remembers under this name what it has shown last. */
function loadingText() {
  try {
    const language = localStorage.getItem('base_language') ?? navigator.language
    if (/^"?en/i.test(language)) return 'Loading...'
    if (/^"?zh[-_](TW|HK|MO|Hant)/i.test(language)) return '加載中...'
  } catch {
    // a page without a storage
  }
  return '加载中...'
}

/**
 * Covers the window while its page starts. In a shadow tree, so that the page's styles do not reach it, but for the
 * fonts: those are then looked up while the page waits for its scripts.
 */
export function coverWhileLoading(runtime: Pick<PageRuntime, 'id' | 'on'>, mode: LoadingMode | undefined) {
  if (!mode) return
  const cover = document.createElement('div')
  cover.style.cssText = 'position:fixed;inset:0;z-index:2147483646;transition:opacity .15s'
  const root = cover.attachShadow({ mode: 'closed' })
  root.innerHTML = `<style>
    main { height: 100%; display: flex; flex-direction: column; align-items: center; justify-content: center; gap: 16px;
      font: 13px/1.6 var(--fs-font, sans-serif); color: #636a78; background: #fff; app-region: drag; }
    div { width: 34px; height: 34px; display: grid; grid-template-columns: 10px 10px; gap: 8px; place-content: center;
      animation: turn 1.2s linear infinite; }
    i { width: 10px; height: 10px; border-radius: 50%; background: #d9363e; }
    i:nth-child(2) { opacity: .7 } i:nth-child(3) { opacity: .25 } i:nth-child(4) { opacity: .45 }
    @keyframes turn { to { transform: rotate(1turn) } }
  </style><main><div><i></i><i></i><i></i><i></i></div>${loadingText()}</main>`

  const remove = () => {
    clearTimeout(timer)
    // the page can be used at once
    Object.assign(cover.style, { opacity: '0', pointerEvents: 'none' })
    setTimeout(() => cover.remove(), 150)
  }
  const timer = setTimeout(remove, patience)
  runtime.on(`browser(${runtime.id}).closeLoading`, remove)
  if (mode === LoadingMode.Automatic) addEventListener('load', remove)

  // The document may still be empty now.
  const place = () => document.documentElement?.append(cover)
  new MutationObserver((_changes, observer) => {
    place()
    observer.disconnect()
  }).observe(document, { childList: true })
  place()
}
