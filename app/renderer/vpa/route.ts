import { ref } from 'vue'
import { type MobileClient, mobileClient } from './mobile/client'

/** The home screen's pages, in the address: "/", "/setting", "/help". */
const current = () => location.hash.replace(/^#?\/?/, '/')

export const route = ref(current())
addEventListener('hashchange', () => (route.value = current()))

/** A phone shows each of them in a window of its own. */
export const pageOfWindow = ({ api: { pageParam } }: MobileClient) => pageParam.to || pageParam.name

export function goTo(path: string) {
  const client = mobileClient()
  if (!client) return void (location.hash = path)
  client.api.openWin({ url: './index.html', name: path, pageParam: { to: path } })
}

export function goBack() {
  const client = mobileClient()
  if (client) client.api.closeWin({})
  else history.back()
}
