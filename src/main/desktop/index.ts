export { startDesktop } from './start';
