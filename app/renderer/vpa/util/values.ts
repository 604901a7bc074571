import { fieldsOf, fromJson } from '#common/json'
import { logger } from '../log'

/** Values that stay over page loads, each with the name of its type. */
export function keptValues(prefix: string) {
  return {
    get: (name: string): unknown => fieldsOf(fromJson(localStorage.getItem(prefix + name) ?? '')).data,
    /** A full storage must not stop the page. */
    set(name: string, data: unknown) {
      try {
        localStorage.setItem(prefix + name, JSON.stringify({ type: typeof data, data }))
      } catch (error) {
        logger.warn('页面存储写入失败', { name, error })
      }
    },
    remove: (name: string) => localStorage.removeItem(prefix + name),
  }
}

const own = keptValues('vpa__')
export const getData = own.get
export const setData = own.set
export const removeData = own.remove

/** What pages kept in the container's preferences. */
export const preferences = keptValues('api_prefs__')
