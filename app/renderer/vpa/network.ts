import { Toast } from '#web/base/components/toast/toast'
import { textsOf } from './language'
import { usePageState } from './store/page'

/** Says when the network is gone: for as long nobody answers. */
export function followNetwork(): void {
  const state = usePageState()
  const text = textsOf({
    zhs: { offline: '网络已断开' },
    zht: { offline: '網絡已斷開' },
    en: { offline: 'No network connection' },
  })
  addEventListener('online', () => (state.network = 'wifi'))
  addEventListener('offline', () => {
    state.network = ''
    Toast({ message: text('offline'), position: 'top' })
  })
}
