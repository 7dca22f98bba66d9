import { errorText } from '@shared/errorText';
export function StartFailure({ error }: { error: unknown }) {
  return (
    <main className="flex h-full items-center justify-center p-6">
      <section role="alert" className="max-w-md rounded-xl border bg-surface p-6 text-center">
        <h1 className="text-title font-semibold">Kelvra Vorlo Code Web</h1>
        <p className="mt-2 text-text-secondary">{errorText(error)}</p>
      </section>
    </main>
  );
}
