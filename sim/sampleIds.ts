import { RestaurantId } from "../src/model/ids.ts";
import { numbered } from "./menuParts.ts";

// What the sample menu is made of, by name.

export const sampleRestaurantId = RestaurantId(101);

export const categories = numbered(1, "pizza", "pasta", "starters", "desserts", "drinks", "pinsa");
export const pizzas = numbered(
  2,
  "margherita",
  "salami",
  "capricciosa",
  "quattroFormaggi",
  "diavola",
  "hawaii",
  "vegetarian",
  "country",
  "prosciutto",
  "tonno",
  "pear",
  "ownChoice",
);
export const dishes = numbered(
  3,
  "bolognese",
  "carbonara",
  "arrabbiata",
  "tagliatelle",
  "lasagne",
  "caesar",
  "greek",
  "garlicBread",
  "tomatoSoup",
  "tiramisu",
  "pannaCotta",
  "applePie",
);
export const drinks = numbered(
  4,
  "cola",
  "colaZero",
  "lemonade",
  "stillWater",
  "sparklingWater",
  "juice",
  "coffee",
  "beer",
);
export const parameters = numbered(5, "size", "base");
export const sizes = numbered(51, "small", "large");
export const bases = numbered(52, "tomato", "cream");
export const modifiers = numbered(6, "ingredients", "dips", "noodles", "pastaExtras", "flavour");
export const ingredients = numbered(
  61,
  "mozzarella",
  "gorgonzola",
  "parmesan",
  "feta",
  "ham",
  "salami",
  "bacon",
  "sausage",
  "prosciutto",
  "tuna",
  "mushrooms",
  "onion",
  "olives",
  "peppers",
  "corn",
  "pineapple",
  "rocket",
  "jalapeno",
  "pear",
);
export const dips = numbered(62, "garlic", "tomato", "spicy");
export const noodles = numbered(63, "spaghetti", "penne", "glutenFree");
export const pastaExtras = numbered(64, "parmesan", "chicken", "rocket");
export const flavours = numbered(65, "lemon", "raspberry", "elderflower");
export const schedules = numbered(7, "lunch", "evening");
export const containers = numbered(8, "pizzaBox", "bowl", "bag");
export const combos = numbered(10, "forTwo");
export const comboElements = numbered(101, "pizza", "drink", "dessert");
export const pinsas = numbered(13, "parma", "truffle", "vegetable");
export const crossSellingLists = numbered(11, "withPizza");
