// Forms whose fields the service names, and those with which a member asks for something.
{
  /** What became of a request, and how it is marked. */
  const requestStates = {
    open: [t('审批中'), ''],
    agree: [t('已同意'), 'good'],
    reject: [t('已退回'), 'bad'],
    withdrawn: [t('已撤回'), ''],
    ignored: [t('已忽略'), ''],
  }
  const stateTag = state => h('span', { class: `tag ${requestStates[state][1]}` }, requestStates[state][0])

  /** Who books for a time of the day at night means the next one; for a part of it, the day after. */
  function firstValue({ kind, options }, at, fields) {
    const next = new Date(nextHour() * 1000)
    if (kind === 'date') {
      const isPart = fields.some(other => other.options?.includes('上午'))
      if (isPart) next.setDate(next.getDate() + 1)
      return dayText(isPart || fields.some(other => other.kind === 'time') ? next : new Date())
    }
    if (kind !== 'time') return options?.[0] ?? ''
    if (fields[at - 1]?.kind === 'time') next.setHours(next.getHours() + 1)
    return timeText(next)
  }

  const askedFields = (fields, values = {}) =>
    fields.map((field, at) => ({
      ...field,
      label: t(field.name),
      options: field.options?.map(option => [option, t(option)]),
      value: values[field.name] || firstValue(field, at, fields),
      required: field.kind !== 'file',
      ...(['number', 'money'].includes(field.kind) && { kind: 'number', min: 0, step: 'any' }),
      ...(field.kind === 'file' && { multiple: true }),
    }))

  async function store(file) {
    const form = new FormData()
    form.append('file', file)
    return (await ask('/ombra-apcom-file/rest/pc/file/upload', form)).id
  }

  /** `values` is what is known already. `done` gets the new document's id. */
  const requestForm = ({ code, name, fields, values: known = {} }, done) =>
    openForm({
      title: name,
      key: JSON.stringify([code, known]),
      fields: askedFields(fields, known),
      submitText: t('提交'),
      async submit(values) {
        const chosen = Object.values(values).flatMap(value => (value instanceof FileList ? [...value] : []))
        const files = await Promise.all(chosen.map(store))
        const request = { form: code, values, files, invoice: known.invoice }
        const { id } = await ask('/sorrel-ec-iform/approvals/submit', request)
        await done(id)
      },
    })

  Object.assign(globalThis, { askedFields, requestForm, requestStates, stateTag })
}
