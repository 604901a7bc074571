export { ElTooltip as default } from 'element-plus'
