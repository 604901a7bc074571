export { default as AnnotationOptions } from './AnnotationOptions.vue'
export { default as AnnotationTexts } from './AnnotationTexts.vue'
export { default as AnnotationTools } from './AnnotationTools.vue'
export { type Annotation, useAnnotation } from './useAnnotation'
