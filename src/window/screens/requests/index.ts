export { RequestDialogs } from './RequestDialogs';
