export { startKits } from './start';
