import { type Fields, fieldsOf, numberIn, textOf } from '#common/json'
import { mobileClient } from '../mobile/client'
import { mayUse } from '../mobile/permission'
import { getData, setData } from '../util/values'

interface Place {
  location: { lat?: unknown; lng?: unknown; city?: string }
  /** Nobody knows it. */
  empty?: boolean
  /** In ms since the epoch. */
  expire: number
}

const key = 'location'
/** In ms. */
const [validity, soon] = [600_000, 3000]

/** The desktop knows no position: questions go without one. */
export function getLocation(): Place {
  const { location, expire } = fieldsOf(getData(key))
  return location
    ? { location: fieldsOf(location), expire: numberIn(expire) ?? 0 }
    : { location: {}, empty: true, expire: 0 }
}

async function findPlace(mayAsk: boolean): Promise<Place> {
  const { api, place } = mobileClient()!
  await mayUse(api, 'location', mayAsk)
  const found = await new Promise<Fields>((success, fail) =>
    place?.getLocation({
      locationLanguage: '0',
      success: answer => success(fieldsOf(answer)),
      fail: error => fail(error instanceof Error ? error : new Error(textOf(error))),
    }),
  )
  const city = textOf(found.city)
  if (!city) throw new Error('locationInfoError')
  const known = {
    location: { lat: found.latitude, lng: found.longitude, city },
    expire: Date.now() + validity,
  }
  setData(key, known)
  return known
}

let timer: ReturnType<typeof setTimeout> | undefined

/** From the first call on, a phone keeps its place up to date. Who has refused that is not asked again and again. */
export const refreshLocation = () => refresh(true)

async function refresh(mayAsk: boolean): Promise<Place> {
  if (!mobileClient()) return new Promise<never>(() => {})
  const known = getLocation()
  const left = known.expire - Date.now()
  let pause = left > 0 ? left : validity
  try {
    return left > 0 ? known : await findPlace(mayAsk)
  } catch (error) {
    pause = soon
    throw error
  } finally {
    clearTimeout(timer)
    timer = setTimeout(() => void refresh(false).catch(() => {}), pause)
  }
}
