import { encodeFormQuery } from "../core/formQuery.ts";
import { el, text } from "../fennic/dom/builder.ts";
import { whenJustDyn } from "../fennic/dom/dynWidget.ts";
import { attrs, dynAttr } from "../fennic/dom/props.ts";
import { constDyn } from "../fennic/dynamic.ts";
import type { Dynamic } from "../fennic/dynamic.ts";
import { translateText } from "../i18n/texts.ts";
import { deployment } from "../model/deployment.ts";
import type { OrderInfo } from "../model/orders/orderInfo.ts";
import type { Coordinates, DeliveryAddress } from "../model/places.ts";
import { dialogClose, dialogContent, dialogSurface, dialogTitle, makeDialog } from "./dialog.ts";

const decimal = (degrees: number): string => (Number.isInteger(degrees) ? `${degrees}.0` : `${degrees}`);
/** "52.0,21.5" */
export const coordinatesText = ({ lat, lon }: Coordinates): string => `${decimal(lat)},${decimal(lon)}`;

/** An address as map services find it. */
export function addressPlace({ city, coordinates, formattedAddress, street, streetNumber }: DeliveryAddress): string {
  if (coordinates) return coordinatesText(coordinates);
  return (street === "" && formattedAddress) || `${street} ${streetNumber},${city}`;
}
export const orderMapLocation = ({ fulfillmentMethod }: OrderInfo): string | undefined =>
  fulfillmentMethod.tag === "Delivery" ? addressPlace(fulfillmentMethod.deliveryAddress) : undefined;

interface EmbeddedMap {
  readonly embedMapApiKey: string;
}
const embeddedMapUrl = ({ embedMapApiKey }: EmbeddedMap, place: string): string => {
  const query = encodeFormQuery([
    ["key", embedMapApiKey],
    ["q", place],
  ]);
  return `${deployment.embedMapUrl}/maps/embed/v1/place?${query}`;
};

interface MapDialogView extends EmbeddedMap {
  readonly hideDialog: () => void;
  readonly place: Dynamic<string | undefined>;
}
const mapDialogView = ({ hideDialog, place, ...key }: MapDialogView): void =>
  dialogSurface(() => {
    const title = translateText("views.incomingOrderDetails.map");
    dialogTitle(() => text(title));
    const frame = { title, style: "border:0", allowfullscreen: "", width: "100%", height: "350", frameborder: "0" };
    dialogContent(() =>
      whenJustDyn(place, (current) =>
        el("iframe", [
          attrs(frame),
          dynAttr(
            "src",
            current.map((shown) => embeddedMapUrl(key, shown)),
          ),
        ]),
      ),
    );
    dialogClose(hideDialog);
  });

/** Made with the screen; the returned function shows a place. */
export const showMapDialog = (key: EmbeddedMap): ((place: string) => void) =>
  makeDialog((place, hideDialog) => mapDialogView({ ...key, hideDialog, place: constDyn(place) }));
