import type { Router } from 'vue-router'
import type { PageActions } from '#common/pageActions'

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

/** `offer(filesActions, () => import(…))`: the owner's module exports each of them under its name. */
export const offerWith =
  (router: Router) =>
  <Action extends Name>(
    actions: Pick<PageActions, Action>,
    load: () => Promise<Pick<Offered, NoInfer<Action>>>,
  ): void => {
    for (const [name, one] of Object.entries(actions)) {
      ;(one as unknown as Owned).ownedBy(async () => {
        const run = (await load())[name as Action] as Run
        return options => run(options, router)
      })
    }
  }
