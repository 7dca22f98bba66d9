import { t } from '@window/services/i18n';
import { onWindowEvent, type WindowEvents } from '@window/services/windowEvents';
import { useEffect, useState } from 'react';
import { Toast } from './Toast';

const STAYS_MS = 4_000;
const ERROR_STAYS_MS = 8_000;

interface ShownToast {
  message: string;
  isError: boolean;
  /** Distinguishes two toasts with the same text. */
  number: number;
}

/** Shows what any screen has to say, one toast at a time; a new one takes the place of the old. */
export function ToastHost() {
  const [toast, setToast] = useState<ShownToast>();

  useEffect(() => {
    const show = (detail: WindowEvents['app:showToast']) => {
      const isError = typeof detail !== 'string';
      const message = isError ? detail.error : detail;
      setToast(old => ({ message, isError, number: (old?.number ?? 0) + 1 }));
    };
    return onWindowEvent('app:showToast', show);
  }, []);

  useEffect(() => {
    if (!toast) return;
    const timer = setTimeout(() => setToast(undefined), toast.isError ? ERROR_STAYS_MS : STAYS_MS);
    return () => clearTimeout(timer);
  }, [toast]);

  if (!toast) return null;
  return (
    <Toast
      key={toast.number}
      message={toast.message}
      isError={toast.isError}
      closeLabel={t('close')}
      onClose={() => setToast(undefined)}
    />
  );
}
