export { showNameCard } from './nameCard/showNameCard'
