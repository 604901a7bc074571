/** An application's name in the visitor's language, where it has one. */
globalThis.nameOf = ({ name, names }) => (language === 'en' && names?.en_US) || name

// The form in which a member asks for something. `done` gets the new document's id.
globalThis.requestForm = ({ code, name, fields }, done) =>
  openForm({
    title: name,
    key: code,
    fields: fields.map(field => ({
      ...field,
      label: t(field.name),
      options: field.options?.map(option => [option, t(option)]),
      value: field.options?.[0] ?? (field.kind === 'date' ? new Date().toLocaleDateString('sv') : ''),
      required: true,
      ...(field.kind === 'number' && { min: 0, step: 'any' }),
    })),
    submitText: t('提交'),
    async submit(values) {
      const { id } = await ask('/sorrel-ec-iform/approvals/submit', { form: code, values })
      await done(id)
    },
  })
