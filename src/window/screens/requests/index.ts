export { MinimizedRequests } from './MinimizedRequests';
export { RequestDialogs } from './RequestDialogs';
export { useRequests } from './useRequests';
