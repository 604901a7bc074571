import { lang } from './lang'
import { navigation } from './navigation'
import { pile } from './pile'
import { isError } from './serviceError'

/** Every call to the service, by namespace. Each namespace is a module of its own beside this one. */
export const serviceApi = {
  isError,
  lang,
  navigation,
  pile,
}
