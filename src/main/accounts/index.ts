export { startAccounts } from './start';
