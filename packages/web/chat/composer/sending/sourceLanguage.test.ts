import { expect, it } from 'vitest'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import english from '#locales/en_US'
import { inSourceLanguage } from './sourceLanguage'

it('sends expressions by their codes, and leaves alone what else stands in brackets', () => {
  vuexBridge.connect({ ...emptyStore, language: english })
  expect(inSourceLanguage('[Smile] ok [Schedule Meeting] [Nobody] [Fist]')).toBe(
    '[微笑] ok [Schedule Meeting] [Nobody] [握拳]',
  )
  vuexBridge.connect()
})
