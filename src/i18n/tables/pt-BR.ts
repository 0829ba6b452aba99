import type { Table } from "../keys.ts";

export const ptBR: Table = {
  generic: {
    search: "Buscar",
  },
  orderPrintout: {
    tip: "Gorjeta",
  },
  views: {
    settings: {
      printing: {
        printer: {
          orderFormatSections: {
            badge: "Marca do cliente",
            tip: "Gorjeta",
          },
        },
      },
      section: {
        vekcaller: "Ventarro Caller",
      },
    },
  },
  _common: {
    form: {
      errors: {
        required: "Obrigatório",
        invalid: "Inválido",
        invalid_number: "Digite um número válido",
        invalid_int: "Digite um número válido",
        invalid_money: "Digite um valor válido",
        greaterThan: "O valor deve ser maior que %{threshold}",
        greaterThanOrEqual: "O valor deve ser maior ou igual a %{threshold}",
        lessThan: "O valor deve ser menor que %{threshold}",
        lessThanOrEqual: "O valor deve ser menor ou igual a %{threshold}",
      },
    },
  },
  _core_types: {
    address: {
      aptNumberShortcut: "apto.",
      floorShortcut: "andar",
    },
    date: {
      weekdays: {
        mon: "Segunda-feira",
        tue: "Terça-feira",
        wed: "Quarta-feira",
        thu: "Quinta-feira",
        fri: "Sexta-feira",
        sat: "Sábado",
        sun: "Domingo",
      },
    },
    delivery: {
      deliveryJobs: {
        status: "Status",
        statuses: {
          awaiting: "Aguardando",
          inDelivery: "Em rota",
          delivered: "Entregue",
          notDelivered: "Não entregue",
          cancelled: "Cancelada",
        },
      },
      trips: {
        driver: "Entregador",
      },
    },
    order: {
      attributes: {
        total: "Total",
        tip: "Gorjeta",
      },
      fulfillmentMethod: {
        delivery: "Entrega",
        takeaway: "Retirada",
        dineIn: "Consumo no local",
        courierPickup: "Coleta por entregador",
      },
      invalidation: {
        refunded: "O pagamento online foi estornado",
        notRefunded: "O pagamento online não foi estornado",
      },
      origin: {
        online: "Online",
        android_app: "Aplicativo Android",
        ios_app: "Aplicativo iOS",
        phone: "Telefone",
        bar: "Balcão",
      },
    },
  },
  _core_types_sites: {
    menu: {
      creator: {
        errors: {
          chooseAtLeastNModifierItems: "Escolha pelo menos %{minItems}",
          chooseAtMostNModifierItems: "Escolha no máximo %{maxItems}",
          chooseExactlyNModifierItems: "Escolha %{expectedItems}",
          productNotDivisibleInThisVariant: "O produto não pode ser dividido nesta variação",
          productUnavailableInThisVariant: "Produto indisponível na configuração escolhida",
        },
      },
      packagingContainer: {
        pluralLabel: "Embalagens",
      },
    },
  },
};
