import { type InjectionKey, inject } from 'vue'
import * as vpa from './index'

export type Vpa = typeof vpa

export const vpaKey: InjectionKey<Vpa> = Symbol('vpa')

/** What a card does to its surroundings goes through this; tests hand in their own. */
export const useVpa = (): Vpa => inject(vpaKey, vpa)
