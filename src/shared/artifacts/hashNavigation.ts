/**
 * Keeps links to a place of the page itself inside a page that has no address. It is written into such pages, and the
 * window's policy names it: no other script that is written into them runs.
 */
export const HASH_NAVIGATION_SCRIPT = `addEventListener('click', event => {
  const link = event.target.closest && event.target.closest('a[href^="#"]');
  if (!link) return;
  event.preventDefault();
  let name = link.getAttribute('href').slice(1);
  try { name = decodeURIComponent(name); } catch {}
  const place = document.getElementById(name) || document.getElementsByName(name)[0];
  if (place) place.scrollIntoView();
  else if (!name || name === 'top') scrollTo(0, 0);
}, true);`;
