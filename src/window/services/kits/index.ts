export { reportKitAction } from './analytics';
export * from './capabilities';
export { kitService } from './kitService';
export { clearSelection, promptForSelection, selectionForTurn } from './selectionForTurn';
