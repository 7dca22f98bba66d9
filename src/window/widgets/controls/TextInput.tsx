/*
 * Gives single-line, multi-line and secret fields one shared look and passes native props through
 * to the element.
 */
import { t } from '@window/services/i18n';
import { Eye, EyeOff } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { classNames } from '../classNames';
import { IconButton } from './IconButton';

const LOOK =
  'w-full rounded-lg border bg-surface px-3 placeholder:text-text-muted focus:border-focus focus:outline-none disabled:opacity-60 aria-invalid:border-danger';

/**
 * `rest` comes last, so a caller can replace the type. `SecretInput` relies on this to switch
 * between 'password' and 'text'.
 */
export function TextInput({ className, ...rest }: ComponentProps<'input'>) {
  return <input type="text" spellCheck={false} className={classNames(LOOK, 'h-8', className)} {...rest} />;
}

export function TextArea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea className={classNames(LOOK, 'block min-h-20 resize-y py-2', className)} {...rest} />;
}

/** Field for keys and passwords, with a button to reveal the text. */
export function SecretInput({ className, ...rest }: ComponentProps<'input'>) {
  // Starts hidden on each mount. The field's own type and `autoComplete` come after `rest`, so
  // callers cannot override them, and the right padding keeps the text clear of the button.
  const [isShown, setIsShown] = useState(false);
  return (
    <div className="relative">
      <TextInput
        {...rest}
        type={isShown ? 'text' : 'password'}
        autoComplete="off"
        className={classNames('pr-9', className)}
      />
      <div className="absolute inset-y-0 right-0.5 flex items-center">
        <IconButton label={t(isShown ? 'hideSecret' : 'showSecret')} size="small" onClick={() => setIsShown(!isShown)}>
          {isShown ? <EyeOff size={16} /> : <Eye size={16} />}
        </IconButton>
      </div>
    </div>
  );
}
