import { call } from './call'

export const task = {
  /** The address of the page that lists the user's tasks. */
  getTaskUrl: ({ target }: { target: string }) =>
    call.get<string>('/sorrel-ec-logger/task/index/taskCenter', { target }, { signed: true }),
}
