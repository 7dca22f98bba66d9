export { startTurns } from './start';
