import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';

interface FieldProps {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  /** The one control that the label names. */
  children: ReactNode;
}

export function Field({ label, hint, error, children }: FieldProps) {
  return (
    <div className="flex flex-col gap-1">
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control is the child */}
      <label className="flex flex-col gap-1.5">
        <span className="font-medium">{label}</span>
        {children}
      </label>
      {hint && <p className="text-small text-text-muted">{hint}</p>}
      {error && (
        <p role="alert" className="flex items-center gap-1.5 text-small text-danger">
          <CircleAlert size={14} />
          {error}
        </p>
      )}
    </div>
  );
}

/**
 * A setting in a list: its name and what it does on the left, its control on the right. Below it, if large text leaves no
 * room for both.
 */
export function SettingRow({ label, hint, children }: Omit<FieldProps, 'error'>) {
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2 py-3">
      <div className="min-w-0 flex-1 basis-40">
        <div className="font-medium">{label}</div>
        {hint && <p className="text-small text-text-muted">{hint}</p>}
      </div>
      <div className="ml-auto shrink-0">{children}</div>
    </div>
  );
}
