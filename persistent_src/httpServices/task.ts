import { call } from './call'

export const task = {
  /** The address of the page that lists the user's tasks. */
  getTaskUrl: ({ target }: { target: string }) =>
    call.get<string>('/sorrel-ec-logger/task/index/taskCenter', { target }, { signed: true }),

  /** Keeps what a task is to be made of, until the task page fetches it by the key. */
  cacheTaskData: ({ taskData, token }: { taskData: object; token: string }) =>
    call.post<{ key: string }>(
      '/sorrel-ec-logger/rest/v1/cache',
      { data: JSON.stringify(taskData) },
      { params: { token } },
    ),
}
