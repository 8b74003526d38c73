export { NuvroGallery as EveryCard } from './NuvroGallery'
