export { MinimizedRequests } from './MinimizedRequests';
export { RequestDialogs } from './RequestDialogs';
export { type OpenRequests, useRequests } from './useRequests';
