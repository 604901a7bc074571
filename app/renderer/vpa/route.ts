import { ref } from 'vue'

/** The home screen's pages, in the address: "/", "/setting", "/help". */
const current = () => location.hash.replace(/^#?\/?/, '/')

export const route = ref(current())
addEventListener('hashchange', () => (route.value = current()))

export const goTo = (path: string) => void (location.hash = path)
export const goBack = () => history.back()
