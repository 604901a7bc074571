import { fieldsOf, fromJson } from '#common/json'
import { logger } from '../log'

/** Values that stay over page loads, each with the name of its type. */
export function keptValues(prefix: string) {
  const textAt = (name: string) => localStorage.getItem(prefix + name)
  /** Throws where the text says nothing. */
  const read = (name: string): unknown => fieldsOf(JSON.parse(textAt(name) ?? '{}')).data
  /** As it lies in the storage. */
  const entryOf = (name: string, data: unknown) =>
    [prefix + name, JSON.stringify({ type: typeof data, data })] as const
  /** Throws where the storage is full. */
  const write = (name: string, data: unknown) => localStorage.setItem(...entryOf(name, data))
  return {
    textAt,
    entryOf,
    read,
    write,
    get: (name: string): unknown => fieldsOf(fromJson(textAt(name) ?? '')).data,
    /** A full storage must not stop the page. Tells whether there was room. */
    set(name: string, data: unknown) {
      try {
        write(name, data)
        return true
      } catch (error) {
        logger.warn('页面存储写入失败', { name, error })
        return false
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

/** What pages share with one another, apart for each domain. */
export const storageOf = (domain = '') => keptValues(`api_st__${domain}`)
