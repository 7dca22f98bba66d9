export { AccountCards } from './cards/AccountCards';
export { LoginButton } from './LoginButton';
