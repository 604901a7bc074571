import { type Router } from 'vue-router'
import { type PageActions, pageActions } from '#common/pageActions'

type Name = keyof PageActions
type ResultOf<Action extends Name> = Awaited<ReturnType<PageActions[Action]>>

/** Most actions need no more than their options; some go to another page. */
type Offered = {
  [Action in Name]: (
    options: Parameters<PageActions[Action]>[0],
    router: Router,
  ) => [ResultOf<Action>] extends [void] ? unknown : ResultOf<Action> | Promise<ResultOf<Action>>
}

type Run = (options: unknown, router: Router) => unknown
type Owned = { ownedBy(owner: () => Promise<(options: unknown) => unknown>): void }

/** `offer(() => import(…), 'openLink', …)`: a feature's module exports these actions under their own names. */
export const offerWith =
  (router: Router) =>
  <Action extends Name>(load: () => Promise<Pick<Offered, NoInfer<Action>>>, ...names: Action[]): void => {
    for (const name of names) {
      ;(pageActions[name] as unknown as Owned).ownedBy(async () => {
        const run = (await load())[name] as Run
        return options => run(options, router)
      })
    }
  }
