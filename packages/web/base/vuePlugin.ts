import vue from '@vitejs/plugin-vue'

/** Components whose templates are put together by this kit's `templates`. */
export const vuePlugin = () =>
  vue({ template: { compilerOptions: { runtimeModuleName: '#web/base/templates' } } })
