import { BACKEND_KEY, BACKEND_URL, type Backend } from "../backend/backend";
import { answerFirmware } from "../he-keyboard/update-files";

const CONFIG_PATH = "/api/public-config";

/** Provides firmware for the simulated keyboards, at the address where Studio looks for real firmware. */
export function offerFirmware(): void {
  const network = globalThis.fetch;
  globalThis.fetch = async (input, init) => answerFirmware(addressOf(input).href) ?? network(input, init);
}

function addressOf(input: RequestInfo | URL): URL {
  return new URL(input instanceof Request ? input.url : input, document.baseURI);
}

/**
 * Answers the page's requests to the account server, and its pictures. Google's page isn't shown; the user
 * returns from it at once.
 */
export function answerFromBackend(backend: Backend): void {
  const network = globalThis.fetch;
  globalThis.fetch = async (input, init) => {
    const { href, pathname } = addressOf(input);
    if (pathname === CONFIG_PATH) {
      return Response.json({ supabaseUrl: BACKEND_URL, supabasePublishableKey: BACKEND_KEY });
    }
    return href.startsWith(BACKEND_URL) ? backend.fetch(input, init) : network(input, init);
  };

  const source = Object.getOwnPropertyDescriptor(HTMLImageElement.prototype, "src");
  Object.defineProperty(HTMLImageElement.prototype, "src", {
    ...source,
    set(this: HTMLImageElement, address: string) {
      const show = (own: string) => source?.set?.call(this, own);
      if (!address.startsWith(BACKEND_URL)) return show(address);
      const picture = backend.fetch(address).then((response) => response.blob());
      picture.then((blob) => show(URL.createObjectURL(blob)));
    },
  });

  navigation.addEventListener("navigate", (event) => {
    const { url } = event.destination;
    if (!url.startsWith(`${BACKEND_URL}/auth/v1/authorize`)) return;
    event.preventDefault();
    location.assign(backend.returnFromGoogle(url));
  });
}
